import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure } from '../widgets/notices';
import { StripLine } from '../widgets/strip-line';
import { UnsignedCopyButton } from '../workspace/unsigned-copy-button';
import { text } from './texts';

/** Tells people before they try to change a signed document in vain. */
export function SignedLine({ document }: { document: OpenDocument }) {
  const isSigned = useSignal(false);
  useEffect(() => {
    window.orvan.isSigned(document.id).then((answer) => (isSigned.value = answer), notifyFailure);
  }, []);
  if (!isSigned.value) return null;
  return (
    <StripLine icon="signature" testId="signed" buttons={<UnsignedCopyButton document={document} />}>
      {text().isSigned}
    </StripLine>
  );
}
