import { testIds } from '../test-ids';
import { Button } from '../widgets/button';
import { Dialog, showDialog } from '../widgets/dialog';
import { text } from './texts';
import './links.css';

/** Shows the whole address and opens it only if the user wants that. */
export async function openLink(address: string) {
  const isWanted = await showDialog<boolean>((close) => (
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
            {text().open}
          </Button>
        </>
      }
    >
      <p>{text().hint}</p>
      <p class="link-address">{address}</p>
    </Dialog>
  ));
  if (isWanted) follow(address);
}

/** The window takes no navigation: it hands addresses to the system, if a click has led to them. */
function follow(address: string) {
  const anchor = document.createElement('a');
  anchor.href = address;
  anchor.click();
}
