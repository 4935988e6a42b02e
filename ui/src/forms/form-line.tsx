import { useSignal } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { whyForbidden } from '../documents/permissions';
import { isSigned } from '../signatures/signed';
import { currentViewer } from '../viewer/viewer-view';
import { attempt } from '../widgets/notices';
import { StripButton, StripLine } from '../widgets/strip-line';
import { fillingOf } from './filling';
import { text } from './texts';

/** What people should know before they fill the form in. */
export function FormLine({ document }: { document: OpenDocument }) {
  const isClosed = useSignal(false);
  const filling = fillingOf(document);
  const listing = filling.fields.listing.value;
  // The line on signatures says that nothing can be filled in.
  if (!listing || isClosed.value || isSigned(document)) return null;
  const close = () => (isClosed.value = true);
  if (listing.isXfa)
    return <StripLine kind="warning" onClose={close}>{text().isXfa}</StripLine>;
  const whyNotFilled = listing.fields.length > 0 && whyForbidden(document, 'fillForms');
  if (whyNotFilled)
    return <StripLine onClose={close}>{text().isForbidden(whyNotFilled)}</StripLine>;
  // Scripts only calculate here.
  const hasUse = listing.hasScripts && listing.fields.some(({ calculated }) => calculated);
  if (!hasUse || filling.runsScripts.value) return null;
  const run = () => {
    // The button is about to go.
    currentViewer.peek()?.focus();
    void attempt(filling, () => filling.runScripts());
  };
  return (
    <StripLine
      testId="form-scripts"
      onClose={close}
      buttons={<StripButton icon="check" words={text().runScripts} testId="run-scripts" onClick={run} />}
    >
      {text().hasScripts}
    </StripLine>
  );
}
