import type { OpenDocument } from '../documents/open-document';
import { saveUnsignedCopy } from '../files/unsigned-copy';
import { attempt } from '../widgets/notices';
import { StripButton } from '../widgets/strip-line';
import { text } from './texts';

export function UnsignedCopyButton({ document, onSaved }: {
  document: OpenDocument;
  onSaved?: () => void;
}) {
  const save = async () => (await saveUnsignedCopy(document)) && onSaved?.();
  return (
    <StripButton
      icon="duplicate"
      words={text().unsignedCopy}
      testId="unsigned-copy"
      onClick={() => void attempt(saveUnsignedCopy, save)}
    />
  );
}
