import { texts } from '../language/language';
import { testIds } from '../test-ids';
import { Button } from './button';
import { Dialog, showDialog } from './dialog';

const text = texts(
  { title: 'Please confirm', cancel: 'Cancel' },
  { title: 'Potvrda', cancel: 'Odustani' },
);

/** Asks before something that cannot be taken back. */
export async function confirm(question: string, yes: string): Promise<boolean> {
  const answer = await showDialog<boolean>((close) => (
    <Dialog
      title={text().title}
      onSubmit={() => close(true)}
      onDismiss={close}
      buttons={
        <>
          <Button testId={testIds.dialogCancel} onClick={() => close()}>
            {text().cancel}
          </Button>
          <Button type="submit" kind="primary" testId={testIds.dialogConfirm}>
            {yes}
          </Button>
        </>
      }
    >
      <p>{question}</p>
    </Dialog>
  ));
  return answer ?? false;
}
