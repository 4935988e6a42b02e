import type { OpenDocument } from '../../documents/open-document';
import { Button } from '../../widgets/button';
import { showTool } from '../../workspace/use-tool';
import { doubtfulWordsIn } from './doubtful-words';
import { recognitionIn } from './recognition';
import { text } from './texts';

/** Leads to the words that may be wrong, as long as there are some that nobody has looked at. */
export function DoubtfulWordsButton({ document }: { document: OpenDocument }) {
  const { isChecking } = recognitionIn(document);
  const left = doubtfulWordsIn(document).left.value.length;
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
