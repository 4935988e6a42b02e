import { type Signal, useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import type { OcrLanguage } from '../../bridge/ocr';
import type { OpenDocument } from '../../documents/open-document';
import { pagesTyped, typedSelection } from '../../pages/pages-field';
import { Button } from '../../widgets/button';
import { RadioField, TextField, bind } from '../../widgets/field';
import { attempt, notifyFailure } from '../../widgets/notices';
import { focusPages } from '../../workspace/keep-focus';
import { closeToolPanel } from '../../workspace/places';
import { DoubtfulWordsButton } from './doubtful-words-button';
import { doubtfulWordsIn } from './doubtful-words';
import { answerOffer } from './offer';
import { classOf } from './page-classes';
import { recognitionIn } from './recognition';
import { chosenSpec } from './settings';
import { TextChoices, useInstalledLanguages } from './text-choices';
import { WordsView } from './words-view';
import { text } from './texts';

const closePanel = () => closeToolPanel('recognize-text');

export function RecognizePanel({ document }: { document: OpenDocument }) {
  const installed = useInstalledLanguages();
  // Who turns to another document, or opens one, has not asked to recognise that.
  useEffect(
    () => () => {
      recognitionIn(document).isChecking.value = false;
      closePanel();
    },
    [document],
  );
  if (recognitionIn(document).isChecking.value)
    return <WordsView words={doubtfulWordsIn(document)} close={closePanel} />;
  if (installed.isMissing.value) return <p>{text().missingProgram}</p>;
  if (installed.languages.value.length === 0) return null;
  return <Settings document={document} languages={installed.languages} />;
}

type Scope = 'all' | 'current' | 'range';

function Settings({ document, languages }: {
  document: OpenDocument;
  languages: Signal<readonly OcrLanguage[]>;
}) {
  const typed = useSignal(typedSelection(document));
  const scope = useSignal<Scope>(typed.value ? 'range' : 'all');
  const end = useRef<HTMLDivElement>(null);
  // Most people only want to go on. The button is always in sight: the choices need not move for it.
  useEffect(() => end.current?.querySelector('button')?.focus({ preventScroll: true }), []);

  const current = document.currentPage.value;
  const pageCount = document.pages.value.length;
  const pages = {
    all: () => pagesTyped('', pageCount),
    current: () => [current],
    range: () => (typed.value.trim() ? pagesTyped(typed.value, pageCount) : undefined),
  }[scope.value]();
  const recognition = recognitionIn(document);

  function start() {
    if (!pages) return;
    answerOffer(document);
    closePanel();
    focusPages();
    void attempt(recognition, () => recognition.run({ pages, ...chosenSpec(languages.value) }));
  }

  return (
    <>
      <DoubtfulWordsButton document={document} />
      <RadioField
        label={text().pages}
        {...bind(scope)}
        choices={[
          { value: 'all', label: text().allPages(pageCount) },
          { value: 'current', label: text().thisPage(current + 1) },
          { value: 'range', label: text().somePages },
        ]}
      />
      {scope.value === 'range' && (
        <TextField
          label={text().whichPages}
          placeholder="1-3, 5"
          {...bind(typed)}
          testId="recognize-pages"
        />
      )}
      <ScanCount document={document} pages={pages ?? []} />
      <TextChoices languages={languages} />
      <div class="tool-panel-end" ref={end}>
        <Button
          kind="primary"
          testId="recognize"
          disabled={!pages || recognition.progress.value !== undefined}
          onClick={start}
        >
          {text().title}
        </Button>
      </div>
    </>
  );
}

/** How many of the chosen pages are scans; counted while the panel is open. */
function ScanCount({ document, pages }: { document: OpenDocument; pages: readonly number[] }) {
  const scans = useSignal<number | undefined>(undefined);
  const all = document.pages.value;
  const isRecognizing = recognitionIn(document).progress.value !== undefined;
  useEffect(() => {
    let isWanted = !isRecognizing;
    scans.value = undefined;
    const count = async () => {
      let found = 0;
      for (const index of pages) {
        if (!isWanted) return;
        if ((await classOf(document, all[index]!)) === 'imageOnly') found++;
      }
      if (isWanted) scans.value = found;
    };
    count().catch(notifyFailure);
    return () => {
      isWanted = false;
    };
  }, [all, pages.join(), isRecognizing]);
  if (scans.value === 0 && doubtfulWordsIn(document).left.value.length > 0) return null;
  return (
    <p class="quiet" role="status" data-testid="scan-count">
      {scans.value === undefined ? text().counting : text().scans(scans.value, pages.length)}
    </p>
  );
}
