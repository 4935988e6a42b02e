import { useSignal } from '@preact/signals';
import { activeDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { fieldsOf, nameOf } from '../forms/fields';
import { pagesTyped, wrongPages } from '../pages/pages-field';
import { textOf } from '../text/page-texts';
import { wholePage } from '../viewer/places';
import { useAnswer } from '../widgets/answer';
import { Button } from '../widgets/button';
import { showDialog } from '../widgets/dialog';
import { TextField, bind } from '../widgets/field';
import { attempt, notifyFailure } from '../widgets/notices';
import { showPlace } from '../viewer/viewer-view';
import { TaskDialog } from '../widgets/task-dialog';
import { openToolPanel } from '../workspace/places';
import { showTool } from '../workspace/use-tool';
import { blackOut } from './applying';
import { hasDraft, markDraft, putFrameInMiddle } from './mark-tool';
import { type PlacedMark, countPages, holds, markPages, marksOf } from './marks';
import { PlaceList } from './place-list';
import { text } from './texts';

/** Ways to mark without searching, and all that is marked. */
export function MarksView({ document }: { document: OpenDocument }) {
  const marks = marksOf(document);
  const all = marks.all.value;
  const count = all?.length ?? 0;
  return (
    <>
      <p class="quiet">{text().howTo}</p>
      {hasDraft() ? (
        <Button
          kind="outlined"
          icon="check"
          onClick={() => void attempt(markDraft, () => markDraft(document))}
        >
          {text().markArea}
        </Button>
      ) : (
        <Button kind="outlined" icon="add" testId="redact-frame" onClick={putFrameInMiddle}>
          {text().newFrame}
        </Button>
      )}
      <WholePages document={document} />
      {!all && <p class="quiet">{text().loading}</p>}
      {all && count === 0 && <p class="quiet">{text().none}</p>}
      {all && count > 0 && <MarkList document={document} marks={all} />}
      <div class="tool-panel-end">
        <Button
          kind="primary"
          disabled={count === 0}
          testId="redact-apply"
          onClick={() => void askToBlackOut(document)}
        >
          {text().blackOut(marks.countPlaces())}
        </Button>
        {count > 0 && <p class="quiet">{text().stays}</p>}
      </div>
    </>
  );
}

/** What has come of it stands in the panel, which comes back for it. */
function showOutcome(document: OpenDocument) {
  const outcome = marksOf(document).outcome.peek();
  if (activeDocument.peek() === document) {
    if (openToolPanel.peek() !== 'redact') showTool('redact');
  } else if (outcome?.kind === 'refused') notifyFailure(outcome.failure, blackOut, document);
}

function askToBlackOut(document: OpenDocument) {
  const marks = marksOf(document);
  const all = marks.all.peek() ?? [];
  return showDialog((close) => (
    <TaskDialog
      title={text().title}
      confirm={text().title}
      isForGood
      document={document}
      close={close}
      run={async () => {
        await blackOut(document);
        showOutcome(document);
        return true;
      }}
    >
      <p>{text().question(marks.countPlaces(all), countPages(all))} {text().forGood}</p>
    </TaskDialog>
  ));
}

function WholePages({ document }: { document: OpenDocument }) {
  const typed = useSignal('');
  const count = document.pages.value.length;
  const pages = pagesTyped(typed.value, count);
  const indices = typed.value.trim() ? pages : undefined;
  async function mark() {
    if (!indices) return;
    await markPages(document, indices);
    typed.value = '';
  }
  return (
    <form
      class="redaction-pages"
      onSubmit={(event) => {
        event.preventDefault();
        void attempt(markPages, mark);
      }}
    >
      <TextField
        label={text().wholePages}
        placeholder={text().wholePagesHint}
        problem={pages ? undefined : wrongPages(count)}
        {...bind(typed)}
      />
      <Button type="submit" kind="outlined" disabled={!indices}>{text().markThese}</Button>
    </form>
  );
}

function MarkList({ document, marks: all }: { document: OpenDocument; marks: readonly PlacedMark[] }) {
  const marks = marksOf(document);
  const { keys } = marks.selection;
  const chosen = keys.value.size === 1 ? [...keys.value][0] : undefined;
  const show = (mark: PlacedMark) => {
    marks.selection.select([mark.key]);
    showPlace(document, mark);
  };
  /** The next one takes its place, to go through them with the keys. */
  const remove = async (mark: PlacedMark) => {
    const index = all.indexOf(mark);
    const next = all[index + 1] ?? all[index - 1];
    await marks.remove([mark]);
    if (next && mark.isOwn) marks.selection.select([next.key]);
  };
  return (
    <section>
      <header class="in-row">
        <h3>{text().list}</h3>
        <span class="spacer" />
        <Button onClick={() => void marks.remove(all)}>{text().deleteAll}</Button>
      </header>
      <PlaceList
        document={document}
        places={all}
        label={text().list}
        testId="redact-marks-list"
        chosen={chosen}
        onChoose={show}
        onKey={(key, mark) => {
          if (key === 'Delete') void remove(mark);
          return key === 'Delete';
        }}
        heading={(number, page) => (
          <>
            <span role="gridcell">{text().page(number)}</span>
            <span role="gridcell">
              <Button
                icon="trash"
                title={text().deleteOnPage(number)}
                onClick={() => void marks.remove(all.filter((mark) => mark.page.id === page.id))}
              />
            </span>
          </>
        )}
      >
        {(mark) => (
          <>
            <MarkWords document={document} mark={mark} />
            {mark.isOwn && (
              <span role="gridcell">
                <Button
                  icon="close"
                  title={text().deleteMark}
                  onClick={(event) => {
                    event.stopPropagation();
                    void remove(mark);
                  }}
                />
              </span>
            )}
          </>
        )}
      </PlaceList>
    </section>
  );
}

/** What is under the mark now. */
function MarkWords({ document, mark }: { document: OpenDocument; mark: PlacedMark }) {
  const isWhole = holds(mark.rect, wholePage);
  const words = useAnswer(async () => (await textOf(document, mark.page))?.within(mark.rect), [mark]);
  const fields = fieldsOf(document)
    .onPage(mark.page)
    .filter(({ rect }) => holds(mark.rect, rect))
    .map(({ field }) => nameOf(field));
  const shown = isWhole ? text().wholePage : [fields.join(', '), words].filter(Boolean).join(': ');
  return (
    <span class="place-words two-lines" role="gridcell" title={shown}>
      {shown || (words === '' && <span class="quiet">{text().noWords}</span>)}
      {!mark.isOwn && <span class="quiet"> {text().byOthers}</span>}
    </span>
  );
}
