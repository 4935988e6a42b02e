import { useSignal } from '@preact/signals';
import { fileName } from '../../documents/file-names';
import type { OpenDocument } from '../../documents/open-document';
import { choosePdfToWrite } from '../../files/file-dialogs';
import type { Placement } from '../../signatures/asked-place';
import { isSigned } from '../../signatures/signed';
import { currentViewer } from '../../viewer/viewer-view';
import { showDialog } from '../../widgets/dialog';
import { Facts } from '../../widgets/facts';
import { PasswordField } from '../../widgets/field';
import { TaskDialog } from '../../widgets/task-dialog';
import { type Choice, nameOf } from './certificates';
import { concernsOf } from './concerns';
import { isOnLastTry, sign, signedName } from './signing';
import { text } from './texts';

let isAsking = false;

/** Asks for the file, and last of all for the PIN. Does nothing while it still asks. */
export async function signInto(document: OpenDocument, choice: Choice, placement?: Placement) {
  if (isAsking) return;
  isAsking = true;
  try {
    await ask(document, choice, placement);
  } finally {
    isAsking = false;
  }
}

async function ask(document: OpenDocument, choice: Choice, placement?: Placement) {
  const proposed = document.beside(`${signedName(document.baseName, isSigned(document))}.pdf`);
  const path = await choosePdfToWrite(proposed, document);
  if (!path) return;
  await showDialog<void>((close) => (
    <SignDialog document={document} choice={choice} placement={placement} path={path} close={close} />
  ));
  // The button that led here makes way for the result.
  if (window.document.activeElement === window.document.body) currentViewer.value?.focus();
}

function SignDialog({ document, choice, placement, path, close }: {
  document: OpenDocument;
  choice: Choice;
  placement?: Placement;
  path: string;
  close: () => void;
}) {
  const pin = useSignal('');
  const pinHint = useSignal(isOnLastTry(choice) ? text().pinHintLast : text().pinHint);
  const needsPin = choice.info!.requiresPin;
  const number = document.indexOf(placement?.page) + 1;

  async function run() {
    const typed = pin.value;
    // Never tried a second time by itself: a card takes few wrong ones.
    pin.value = '';
    await sign(document, choice, placement, path, typed);
    return true;
  }

  return (
    <TaskDialog
      title={text().dialogTitle}
      confirm={text().title}
      canConfirm={!needsPin || pin.value !== ''}
      document={document}
      run={run}
      close={close}
    >
      <Facts
        facts={[
          [text().signer, nameOf(choice)],
          [text().document, document.name],
          [text().signedFile, fileName(path)],
          [text().box, placement ? text().onPage(number) : text().invisible],
        ]}
      />
      {concernsOf(document, choice).map((concern) => (
        <p key={concern} class="concern">
          {concern}
        </p>
      ))}
      {needsPin && (
        <PasswordField label={text().pin} hint={pinHint.value} password={pin} autoFocus testId="pin" />
      )}
    </TaskDialog>
  );
}
