import type { OpenDocument } from '../documents/open-document';
import { testIds } from '../test-ids';
import { Button } from '../widgets/button';
import { Dialog, showDialog } from '../widgets/dialog';
import { text } from './texts';

/** Asks before a document is saved over a file that has changed since it was opened. */
export function askAboutChangedFile(document: OpenDocument) {
  return showDialog<'save-as' | 'replace'>((close) => (
    <Dialog
      title={text().changedTitle(document.name)}
      onSubmit={() => close('save-as')}
      onDismiss={close}
      buttons={
        <>
          <Button kind="danger" testId={testIds.dialogDiscard} onClick={() => close('replace')}>
            {text().replace}
          </Button>
          <span class="spacer" />
          <Button testId={testIds.dialogCancel} onClick={() => close()}>
            {text().cancel}
          </Button>
          <Button type="submit" kind="primary" testId={testIds.dialogConfirm}>
            {text().saveAs}
          </Button>
        </>
      }
    >
      <p>{text().changedHint}</p>
    </Dialog>
  ));
}
