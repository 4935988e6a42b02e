import type { OpenDocument } from '../documents/open-document';
import { saveUnsignedCopy } from '../files/unsigned-copy';
import { attempt } from '../widgets/notices';
import { StripButton } from '../widgets/strip-line';
import { text } from './texts';

export function UnsignedCopyButton({ document }: { document: OpenDocument }) {
  return (
    <StripButton
      icon="duplicate"
      words={text().unsignedCopy}
      testId="unsigned-copy"
      onClick={() => void attempt(saveUnsignedCopy, () => saveUnsignedCopy(document))}
    />
  );
}
