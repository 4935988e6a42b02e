import { signal } from '@preact/signals';
import {
  type OcrPage,
  type OcrProgress,
  type OcrSpec,
  applyOcrCorrections,
  cancelOcr,
  runOcr,
} from '../../bridge/ocr';
import type { Progress } from '../../bridge/command';
import { ofDocument } from '../../documents/of-document';
import { type OpenDocument, type Page, changedAt, changedPage } from '../../documents/open-document';
import { drawingsOnPaper } from '../../pages/page-edits';
import { notify } from '../../widgets/notices';
import { beginTask } from '../../widgets/tasks';
import { DoubtfulWords, noPage } from './doubtful-words';
import type { RecognizedWord } from './recognized-word';
import { text } from './texts';

interface Outcome {
  pages: readonly OcrPage[];
  /** As they were right afterwards. */
  recognized: readonly Page[];
}

/** What happens to the text of one document. */
class Recognition {
  /** In pages; nothing while none is recognised. */
  readonly progress = signal<Progress | undefined>(undefined);
  readonly outcome = signal<Outcome | undefined>(undefined);
  readonly words = signal<DoubtfulWords | undefined>(undefined);
  /** The panel shows the doubtful words. */
  readonly isChecking = signal(false);
  #cancelling?: AbortController;

  constructor(readonly document: OpenDocument) {}

  /** What was told of pages that have changed since, or are as before, is no longer true. */
  get presentOutcome() {
    const outcome = this.outcome.value;
    const looks = new Set(this.document.pages.value.map(({ look }) => look));
    return outcome?.recognized.every(({ look }) => looks.has(look)) ? outcome : undefined;
  }

  cancel = () => this.#cancelling?.abort();

  /** It is still the same recognition. */
  #corrected = (pages: ReadonlyMap<number, Page>) => {
    const outcome = this.outcome.peek();
    const recognized = outcome?.recognized.map((page) => pages.get(page.id) ?? page);
    if (outcome && recognized) this.outcome.value = { ...outcome, recognized };
  };

  /** Any word, whether its reading was doubted or not. */
  async correct({ page, rect }: RecognizedWord, newText: string) {
    const { document } = this;
    const { x, y, width: w, height: h } = rect;
    await document.change(
      () => {
        const index = document.indexOf(page);
        const correction = { page: index < 0 ? noPage : index, bbox: { x, y, w, h }, newText };
        return applyOcrCorrections(document.id, [correction]);
      },
      (pages) => pages.map((one) => (one.id === page.id ? changedPage(one) : one)),
    );
    const changed = document.pages.peek().find(({ id }) => id === page.id);
    if (!changed) return;
    this.#corrected(new Map([[page.id, changed]]));
    this.words.peek()?.follow(changed, rect, newText);
  }

  /** One step to undo. Until the text is there, the document can be read and searched as it is. */
  async run(spec: OcrSpec) {
    if (this.progress.peek()) return;
    const { document, progress } = this;
    this.outcome.value = undefined;
    this.words.value = undefined;
    progress.value = { done: 0, total: spec.pages.length };
    const controller = (this.#cancelling = new AbortController());
    const title = text().title;
    const endTask = beginTask({ title, progress, isHidden: signal(false), document, cancel: this.cancel });
    const paper = drawingsOnPaper(document, [...spec.pages]);
    try {
      const result = await document.change(
        async (begin) => {
          await paper.remember();
          const pages = document.pages.peek();
          const drawnOn = spec.pages.filter((index) => document.drawings.on(pages[index]!).length > 0);
          const answer = await runOcr(document.id, { spec: { ...spec, drawnOn }, onProgress: (step) => {
            follow(step, controller.signal);
            if (step.stage === 'applying') begin();
            else if ('processed' in step) progress.value = { done: step.processed, total: step.totalPages };
          } });
          return { ...answer, isUnchanged: answer.meta.pageSizes.length === 0 };
        },
        (pages, { pages: told }) =>
          changedAt(pages, told.filter(hasNewText).map(({ page }) => page)),
        paper.redraw,
        { startsLater: true },
      );
      if (result.cancelled) return notify(text().cancelled);
      const pages = document.pages.peek();
      this.outcome.value = {
        pages: result.pages,
        recognized: result.pages.filter(hasNewText).map(({ page }) => pages[page]!),
      };
      const { suspects } = result;
      if (suspects.length === 0) return;
      const isEditable = spec.output === 'editable';
      this.words.value = new DoubtfulWords(document, suspects, this.#corrected, isEditable);
    } finally {
      endTask();
      progress.value = undefined;
    }
  }
}

/** The job can be cancelled as soon as its number is known. */
function follow(step: OcrProgress, cancelled: AbortSignal) {
  if (step.stage !== 'started') return;
  const cancel = () => void cancelOcr({ jobId: step.jobId });
  if (cancelled.aborted) cancel();
  else cancelled.addEventListener('abort', cancel);
}

export const hasNewText = ({ status }: OcrPage) =>
  status === 'recognized' || status === 'editableFallback';

export const recognitionIn = ofDocument((document) => new Recognition(document));
