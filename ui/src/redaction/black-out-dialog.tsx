import { activeDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { showDialog } from '../widgets/dialog';
import { notifyFailure } from '../widgets/notices';
import { TaskDialog } from '../widgets/task-dialog';
import { openToolPanel } from '../workspace/places';
import { showTool } from '../workspace/use-tool';
import { blackOut } from './applying';
import { countPages, marksOf } from './marks';
import { text } from './texts';

/** What has come of it stands in the panel, which comes back for it. */
function showOutcome(document: OpenDocument) {
  const outcome = marksOf(document).outcome.peek();
  if (activeDocument.peek() === document) {
    if (openToolPanel.peek() !== 'redact') showTool('redact');
  } else if (outcome?.kind === 'refused') notifyFailure(outcome.failure, blackOut, document);
}

export function askToBlackOut(document: OpenDocument) {
  const marks = marksOf(document);
  const all = marks.all.peek() ?? [];
  return showDialog((close) => (
    <TaskDialog
      title={text().title}
      confirm={text().confirm}
      isForGood
      document={document}
      close={close}
      run={async () => {
        await blackOut(document);
        showOutcome(document);
        return true;
      }}
    >
      <p>
        {text().question(marks.countPlaces(all), countPages(all))} {text().forGood}
      </p>
    </TaskDialog>
  ));
}
