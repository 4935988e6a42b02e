import { useEffect } from 'preact/hooks';
import type { OcrPage } from '../../bridge/ocr';
import type { OpenDocument } from '../../documents/open-document';
import { notifyFailure } from '../../widgets/notices';
import { describePages } from '../../pages/page-ranges';
import { whyNotChanged } from '../../signatures/signed';
import { Button } from '../../widgets/button';
import { StripLine } from '../../widgets/strip-line';
import { openToolPanel } from '../../workspace/places';
import { DoubtfulWordsButton } from './doubtful-words-button';
import { doubtfulWordsIn } from './doubtful-words';
import { answerOffer, lookForScan, takeOffer } from './offer';
import { hasNewText, recognitionIn } from './recognition';
import { text } from './texts';
import './recognize-text.css';

/** Offers to recognise the text of scans, then tells how far that is, and what of it is to be checked. */
export function RecognitionLine({ document }: { document: OpenDocument }) {
  const { progress, outcome, isPutAway, isChecking } = recognitionIn(document);
  const areDoubtful = doubtfulWordsIn(document).left.value.length > 0 && !isChecking.value;
  if (progress.value) return <ProgressLine document={document} />;
  const pages = outcome.value && document.keeps(outcome.value.state) ? outcome.value.pages : [];
  if (isPutAway.value || (pages.length === 0 && !areDoubtful)) return <OfferLine document={document} />;
  const hasFailed = pages.some(({ status }) => status === 'failed');
  return (
    <StripLine
      kind={hasFailed ? 'warning' : pages.length > 0 ? 'good' : 'info'}
      testId="recognized"
      buttons={<DoubtfulWordsButton document={document} />}
      onClose={() => (isPutAway.value = true)}
    >
      {pages.length > 0 ? describeOutcome(pages) : text().mayBeMisread}
    </StripLine>
  );
}

function ProgressLine({ document }: { document: OpenDocument }) {
  const recognition = recognitionIn(document);
  const { done, total } = recognition.progress.value!;
  return (
    <StripLine
      testId="recognizing"
      buttons={
        <div class="recognition-progress">
          <progress aria-label={text().title} value={done} max={total} />
          <Button kind="outlined" testId="recognition-cancel" onClick={recognition.cancel}>
            {text().cancel}
          </Button>
        </div>
      }
    >
      {text().progress(done, total)} <span class="quiet">{text().changesWait}</span>
    </StripLine>
  );
}

function OfferLine({ document }: { document: OpenDocument }) {
  const isPossible = whyNotChanged(document) === undefined;
  const page = document.currentPage.value;
  useEffect(() => {
    if (isPossible) lookForScan(document, page).catch(notifyFailure);
  }, [document, page, isPossible]);
  const isSaidInPanel = ['recognize-text', 'edit-text'].includes(openToolPanel.value ?? '');
  if (!isPossible || !recognitionIn(document).isOffered.value || isSaidInPanel) return null;
  return (
    <StripLine
      testId="scan-offer"
      onClose={() => answerOffer(document)}
      buttons={
        <Button
          kind="outlined"
          testId="recognize-offered"
          onClick={() => takeOffer(document)}
        >
          {text().title}
        </Button>
      }
    >
      {text().offer}
    </StripLine>
  );
}

function describeOutcome(pages: readonly OcrPage[]) {
  const withStatus = (status: OcrPage['status']) => pages.filter((page) => page.status === status);
  const treated = pages.filter(hasNewText);
  const recognized = treated.filter(({ wordCount }) => wordCount > 0).length;
  const withText = withStatus('skippedHasText').length;
  const empty = withStatus('skippedEmpty').length + treated.length - recognized;
  const failed = withStatus('failed').map(({ page }) => page);
  return [
    recognized > 0 && text().recognized(recognized),
    withText > 0 && text().hadText(withText),
    empty > 0 && text().empty(empty),
    failed.length > 0 && text().failed(describePages(failed), failed.length),
  ]
    .filter(Boolean)
    .join(' ');
}
