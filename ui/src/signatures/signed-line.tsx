import type { OpenDocument } from '../documents/open-document';
import { StripLine } from '../widgets/strip-line';
import { UnsignedCopyButton } from '../workspace/unsigned-copy-button';
import { isSigned } from './signed';
import { text } from './texts';

/** Tells people before they try to change a signed document in vain. */
export function SignedLine({ document }: { document: OpenDocument }) {
  if (!isSigned(document)) return null;
  return (
    <StripLine icon="signature" testId="signed" buttons={<UnsignedCopyButton document={document} />}>
      {text().isSigned}
    </StripLine>
  );
}
