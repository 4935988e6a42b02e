import type { OpenDocument } from '../documents/open-document';
import { saveUnsignedCopy } from '../files/unsigned-copy';
import { Button } from '../widgets/button';
import { attempt } from '../widgets/notices';
import { text } from './texts';

export function UnsignedCopyButton({ document, onSaved }: {
  document: OpenDocument;
  onSaved?: () => void;
}) {
  const save = async () => (await saveUnsignedCopy(document)) && onSaved?.();
  return (
    <Button
      kind="outlined"
      testId="unsigned-copy"
      onClick={() => void attempt(saveUnsignedCopy, save)}
    >
      {text().unsignedCopy}
    </Button>
  );
}
