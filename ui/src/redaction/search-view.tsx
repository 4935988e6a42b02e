import { effect } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { patterns } from '../bridge/redaction';
import type { OpenDocument } from '../documents/open-document';
import { describePages } from '../pages/page-ranges';
import { LineMarks } from '../text/line-marks';
import { addPageLayer } from '../viewer/layers';
import { Button } from '../widgets/button';
import { CheckField, ChoiceField, Field, bindOne } from '../widgets/field';
import { attempt } from '../widgets/notices';
import { showPlace } from '../viewer/viewer-view';
import { marksOf } from './marks';
import { PlaceList } from './place-list';
import { type FoundPlace, type RedactSearch, redactSearchIn } from './redact-search';
import { text } from './texts';
import '../search/search.css';

/** Finds words, or kinds of personal data, and marks all places that keep their tick. */
export function SearchView({ document, onMarked }: { document: OpenDocument; onMarked: () => void }) {
  const search = redactSearchIn(document);
  useEffect(() => showFoundPlaces(document), [document]);
  const count = search.ticked.value.length;

  async function mark() {
    const places = search.ticked
      .peek()
      .map(({ page, rects }) => rects.map((rect) => ({ page: page.id, rect })));
    await marksOf(document).addPlaces(places);
    search.forget();
    onMarked();
  }

  return (
    <>
      <Query search={search} />
      <Results document={document} search={search} />
      <div class="tool-panel-end">
        <Button
          kind="primary"
          disabled={count === 0 || search.isSearching.value}
          testId="redact-mark-found"
          onClick={() => void attempt(search, mark)}
        >
          {text().markPlaces(count)}
        </Button>
        <p class="quiet">{text().notSearched}</p>
      </div>
    </>
  );
}

function Query({ search }: { search: RedactSearch }) {
  const wanted = search.wanted.value;
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => field.current?.focus(), []);
  return (
    <>
      <ChoiceField
        label={text().searchFor}
        choices={[
          { value: 'words', label: text().words },
          ...patterns.map((pattern) => ({ value: pattern, label: text().patterns[pattern] })),
        ]}
        testId="redact-kind"
        {...bindOne(wanted, search.ask, 'kind')}
      />
      {wanted.kind === 'words' && (
        <>
          <Field label={text().words} hint={text().wordsHint}>
            <textarea
              class="long-field"
              ref={field}
              rows={3}
              value={wanted.words}
              spellcheck={false}
              data-testid="redact-words"
              onInput={(event) => search.ask({ words: event.currentTarget.value })}
            />
          </Field>
          <div class="redaction-options">
            <CheckField label={text().wholeWord} {...bindOne(wanted, search.ask, 'wholeWord')} />
            <CheckField label={text().matchCase} {...bindOne(wanted, search.ask, 'caseSensitive')} />
          </div>
        </>
      )}
    </>
  );
}

function Results({ document, search }: { document: OpenDocument; search: RedactSearch }) {
  const results = search.results.value;
  if (!results) return search.isSearching.value ? <p class="quiet">{text().searching}</p> : null;
  const { places, withoutText, recognized, withPictures, missing } = results;
  const isTicked = ({ key }: FoundPlace) => !search.leftOut.value.has(key);
  const tick = (some: readonly FoundPlace[], isOn: boolean) =>
    search.tick(some.map(({ key }) => key), isOn);
  const show = ({ key, page, rects }: FoundPlace) => {
    search.chosen.value = key;
    showPlace(document, { page, rect: rects[0]! });
  };
  return (
    <section>
      {places.length > 0 && missing.length > 0 && (
        <p class="redaction-scans" role="status" data-testid="redact-missing">
          {text().missing(missing)}
        </p>
      )}
      {withoutText.length > 0 && (
        <p class="redaction-scans">{text().withoutText(describePages(withoutText))}</p>
      )}
      {recognized.length > 0 && (
        <p class="redaction-scans">{text().recognized(describePages(recognized))}</p>
      )}
      {withPictures.length > 0 && (
        <p class="redaction-scans">{text().withPictures(describePages(withPictures))}</p>
      )}
      {places.length === 0 ? (
        <p role="status">{text().notFound}</p>
      ) : (
        <>
          <CheckField
            label={text().tickAll(places.length)}
            value={search.leftOut.value.size === 0}
            onChange={(isOn) => tick(places, isOn)}
          />
          <PlaceList
            document={document}
            places={places}
            label={text().results}
            chosen={search.chosen.value}
            isTicked={isTicked}
            onChoose={show}
            onKey={(key, place) => {
              if (key === ' ') tick([place], !isTicked(place));
              return key === ' ';
            }}
            heading={(number, page) => {
              const here = places.filter((place) => place.page.id === page.id);
              return (
                <span role="gridcell">
                  <CheckField
                    label={text().page(number)}
                    value={here.every(isTicked)}
                    onChange={(isOn) => tick(here, isOn)}
                  />
                </span>
              );
            }}
          >
            {(place) => (
              <>
                <span role="gridcell">
                  <input
                    type="checkbox"
                    tabIndex={-1}
                    aria-label={place.found}
                    checked={isTicked(place)}
                    onClick={(event) => event.stopPropagation()}
                    onChange={({ currentTarget }) => tick([place], currentTarget.checked)}
                  />
                </span>
                <span class="place-words two-lines" role="gridcell">
                  {place.before}
                  <mark>{place.found}</mark>
                  {place.after}
                </span>
              </>
            )}
          </PlaceList>
        </>
      )}
    </section>
  );
}

/** Shows on the pages what the search would mark. Answers how to take it away. */
function showFoundPlaces(document: OpenDocument) {
  const search = redactSearchIn(document);
  return addPageLayer({
    kind: 'highlights',
    show(view) {
      if (view.document !== document) return;
      const found = new LineMarks('found-text');
      const chosen = new LineMarks('present-text');
      view.element.append(found.element, chosen.element);
      return effect(() => {
        const here = search.ticked.value.filter(({ page }) => page.id === view.page.value.id);
        const isChosen = ({ key }: { key: string }) => key === search.chosen.value;
        found.show(here.flatMap(({ rects }) => rects));
        chosen.show(here.filter(isChosen).flatMap(({ rects }) => rects));
      });
    },
  });
}
