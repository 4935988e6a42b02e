import { type ReadonlySignal, computed, useSignal } from '@preact/signals';
import { useEffect, useMemo, useRef } from 'preact/hooks';
import {
  type AppliedHeaderFooter,
  type TextSlot,
  applyHeaderFooter,
  textSlots,
  updateHeaderFooter,
} from '../../bridge/stamps';
import { type OpenDocument, changedAt } from '../../documents/open-document';
import { PagesField, pagesTyped, putOnPages, typedPages, typedSelection } from '../../pages/pages-field';
import { whyNotWritten } from '../../fonts/stamp-font';
import { previewStamps } from '../../stamps/stamp-preview';
import { StampInWork } from '../../stamps/stamp-in-work';
import { currentViewer } from '../../viewer/viewer-view';
import { useAnswer } from '../../widgets/answer';
import { Button } from '../../widgets/button';
import { ColourField } from '../../widgets/colour-field';
import { Failure } from '../../widgets/failure';
import { bind, bindOne } from '../../widgets/field';
import { attempt } from '../../widgets/notices';
import { NumberField } from '../../widgets/number-field';
import { changeAnywhere, closePanel } from './entries';
import { coverTexts, drawHeaderFooter, firstCovered } from './preview';
import {
  type Settings,
  asHeaderFooter,
  finish,
  forgetNew,
  keepNew,
  newSettings,
  settingsOf,
} from './settings';
import { text } from './texts';

const textsOf = (settings: Settings) => textSlots.map((slot) => settings[slot]).join('');

/** Of a new one, or of `entry`, which is on the pages already. */
export function HeaderFooterForm({ document, entry, close, givenUp }: {
  document: OpenDocument;
  entry: AppliedHeaderFooter | undefined;
  close: () => void;
  givenUp: () => void;
}) {
  const settings = useSignal<Settings>(entry ? settingsOf(entry.spec) : newSettings(document));
  const pageCount = document.pages.value.length;
  const pages = useSignal(
    entry
      ? typedPages(entry.spec.pages.filter((index) => index < pageCount), pageCount)
      : typedSelection(document),
  );
  const stamp = useMemo(
    () => headerFooterInWork(document, entry, settings, pages, close),
    [document],
  );
  useEffect(() => stamp.begin(), [stamp]);
  const change = (changed: Partial<Settings>) => {
    settings.value = { ...settings.value, ...changed };
    // Who looks at something else meanwhile finds a new one as it was left.
    if (!entry && !stamp.isOnPages) keepNew(document, settings.value);
  };

  useEffect(
    () =>
      previewStamps(
        document,
        (view) => {
          if (!stamp.isPreviewed) return [];
          const indices = pagesTyped(pages.value, document.pages.value.length);
          return [
            ...(entry ? coverTexts(view, entry) : []),
            ...(indices?.includes(view.index.value) ? drawHeaderFooter(view, settings.value) : []),
          ];
        },
        closePanel,
      ),
    [stamp],
  );

  const indices = pagesTyped(pages.value, pageCount);
  const texts = textsOf(settings.value);
  const whyOff = whyNotWritten(texts);

  // One that is on the pages already would be found itself.
  const isNew = !entry && !stamp.isOnPages;
  const covered = useAnswer(
    () => (isNew && indices && texts ? firstCovered(document, settings.value, indices) : undefined),
    [settings.value, pages.value, isNew],
  );

  async function apply() {
    if (stamp.isChanged || !stamp.isOnPages) await stamp.put();
    if (stamp.isOnPages) close();
  }

  function cancel() {
    stamp.giveUp();
    if (!entry) forgetNew(document);
    givenUp();
  }

  return (
    <>
      <Texts document={document} settings={settings.value} change={change} />
      <Looks settings={settings.value} change={change} />
      <PagesField {...bind(pages)} pageCount={pageCount} testId="stamp-pages" />
      <div class="tool-panel-end">
        {covered !== undefined && (
          <p class="quiet" role="status">
            {text().covers(covered + 1)}
          </p>
        )}
        <Failure reason={whyOff} />
        <div class="panel-buttons ends">
          <Button kind="outlined" onClick={cancel}>
            {text().cancel}
          </Button>
          <Button
            kind="primary"
            testId="stamp-apply"
            disabled={!texts || !indices || Boolean(whyOff) || stamp.isWorking.value}
            onClick={() => void attempt(applyHeaderFooter, apply)}
          >
            {entry ? text().save : putOnPages(indices, pageCount)}
          </Button>
        </div>
      </div>
    </>
  );
}

/** Of a new one, or of the entry, which the pages show already. */
function headerFooterInWork(
  document: OpenDocument,
  entry: AppliedHeaderFooter | undefined,
  settings: ReadonlySignal<Settings>,
  pages: ReadonlySignal<string>,
  ended: () => void,
) {
  const pagesMeant = () => pagesTyped(pages.value, document.pages.value.length);
  const choices = computed(() => [settings.value, pages.value]);
  return new StampInWork(
    document,
    {
      choices,
      hasContent: () => entry !== undefined || textsOf(settings.value) !== '',
      problem: () =>
        whyNotWritten(textsOf(settings.value)) ?? (pagesMeant() ? undefined : text().whichPages),
      write(inPlaceOf) {
        const indices = pagesMeant()!;
        const spec = asHeaderFooter(settings.peek(), indices);
        if (entry) {
          const update = () => updateHeaderFooter(document.id, { entryId: entry.id, spec });
          return changeAnywhere(document, update, inPlaceOf);
        }
        const apply = () => applyHeaderFooter(document.id, { spec });
        return document.change(apply, (former) => changedAt(former, indices), undefined, { inPlaceOf });
      },
      written: () => finish(document, settings.peek()),
      ended,
    },
    entry && choices.peek(),
  );
}

interface PartProps {
  settings: Settings;
  change: (changed: Partial<Settings>) => void;
}

/** Scrolls the page in view to where the text stands, unless that is seen already. */
function revealSlot(document: OpenDocument, slot: TextSlot) {
  const at = textSlots.indexOf(slot);
  const area = { x: (at % 3) / 3, y: at < 3 ? 0 : 0.88, width: 1 / 3, height: 0.12 };
  currentViewer.peek()?.reveal(document.currentPage.peek(), area);
}

function Texts({ document, settings, change }: PartProps & { document: OpenDocument }) {
  const fields = useRef<HTMLDivElement>(null);
  const slot = useRef<TextSlot>('footerCenter');
  const fieldOf = (name: TextSlot) =>
    fields.current!.querySelector<HTMLInputElement>(`[name=${name}]`)!;

  useEffect(() => {
    // Letters typed now are for it; on the page they are the keys of tools.
    const field = fieldOf(textSlots.find((name) => settings[name]) ?? 'footerCenter');
    field.focus();
    field.setSelectionRange(field.value.length, field.value.length);
  }, []);

  function insert(token: string) {
    const field = fieldOf(slot.current);
    const { selectionStart, selectionEnd } = field;
    field.focus();
    field.setRangeText(token, selectionStart ?? 0, selectionEnd ?? 0, 'end');
    revealSlot(document, slot.current);
    change({ [slot.current]: field.value });
  }

  const columns = [text().left, text().center, text().right];
  const rows = [text().header, text().footer];
  return (
    <div ref={fields} class="stamp-texts in-column">
      {rows.map((row, group) => (
        <div key={row} class="field" role="group" aria-label={row}>
          <span class="field-label">{row}</span>
          {textSlots.slice(group * 3, group * 3 + 3).map((name, column) => (
            <label key={name}>
              <span class="quiet">{columns[column]}</span>
              <input
                name={name}
                value={settings[name]}
                autocomplete="off"
                spellcheck={false}
                data-testid={`stamp-${name}`}
                onFocus={() => (slot.current = name)}
                onInput={(event) => {
                  revealSlot(document, name);
                  change({ [name]: event.currentTarget.value });
                }}
              />
            </label>
          ))}
        </div>
      ))}
      <div class="field" role="group" aria-label={text().insert}>
        <span class="field-label">{text().insert}</span>
        <div class="panel-buttons stamp-tokens">
          {(['page', 'pages', 'date'] as const).map((token) => (
            <Button
              key={token}
              kind="outlined"
              title={`{${token}}`}
              testId={`insert-${token}`}
              onClick={() => insert(`{${token}}`)}
            >
              {text()[token]}
            </Button>
          ))}
        </div>
      </div>
    </div>
  );
}

const pointsPerMillimetre = 72 / 25.4;

function Looks({ settings, change }: PartProps) {
  return (
    <>
      <div class="fields-in-row">
        <NumberField
          label={text().size}
          min={1}
          max={400}
          digits={1}
          {...bindOne(settings, change, 'fontSize')}
        />
        <ColourField
          label={text().colour}
          value={settings.color}
          onInput={(color) => change({ color: { ...color, a: settings.color.a } })}
        />
      </div>
      <div class="fields-in-row">
        <NumberField
          label={text().margin}
          value={settings.marginPts / pointsPerMillimetre}
          min={0}
          max={200}
          digits={1}
          onChange={(margin) => change({ marginPts: margin * pointsPerMillimetre })}
        />
        <NumberField
          label={text().first}
          min={-99999}
          max={999999}
          {...bindOne(settings, change, 'startNumber')}
        />
      </div>
    </>
  );
}
