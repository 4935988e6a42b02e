import type { OpenDocument } from '../../documents/open-document';
import { Button } from '../../widgets/button';
import { showTool } from '../../workspace/use-tool';
import { recognitionIn } from './recognition';
import { text } from './texts';

/** Leads to the words that may be wrong, as long as there are some that nobody has looked at. */
export function DoubtfulWordsButton({ document }: { document: OpenDocument }) {
  const { words, isChecking } = recognitionIn(document);
  const left = words.value?.fit.value ? words.value.left.value.length : 0;
  if (left === 0 || isChecking.value) return null;
  const check = () => {
    isChecking.value = true;
    showTool('recognize-text');
  };
  return (
    <Button kind="outlined" testId="check-words" onClick={check}>
      {text().check(left)}
    </Button>
  );
}
