import { signal } from '@preact/signals';
import { type OcrPage, type OcrProgress, type OcrSpec, cancelOcr, runOcr } from '../../bridge/ocr';
import type { Progress } from '../../bridge/command';
import { ofDocument } from '../../documents/of-document';
import { type OpenDocument, changedAt } from '../../documents/open-document';
import { drawingsOnPaper } from '../../pages/page-edits';
import { notify } from '../../widgets/notices';
import { beginTask } from '../../widgets/tasks';
import { text } from './texts';

/** What happens to the text of one document. */
class Recognition {
  /** A scan was seen, and nobody has said yet whether it is to be recognised. */
  readonly isOffered = signal(false);
  /** In pages; nothing while none is recognised. */
  readonly progress = signal<Progress | undefined>(undefined);
  /** What has become of each page, and the state of the document that it led to. */
  readonly outcome = signal<{ pages: readonly OcrPage[]; state: number } | undefined>(undefined);
  /** Somebody has put the line away that tells of it, or of doubtful words. */
  readonly isPutAway = signal(false);
  /** The panel shows the doubtful words. */
  readonly isChecking = signal(false);
  #cancelling?: AbortController;

  constructor(readonly document: OpenDocument) {}

  cancel = () => this.#cancelling?.abort();

  /** One step to undo. Until the text is there, the document can be read and searched as it is. */
  async run(spec: OcrSpec) {
    if (this.progress.peek()) return;
    const { document, progress } = this;
    this.isPutAway.value = false;
    this.outcome.value = undefined;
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
      this.outcome.value = { pages: result.pages, state: document.state };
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
