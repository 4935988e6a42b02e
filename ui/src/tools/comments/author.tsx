import { signal } from '@preact/signals';
import { author, setAuthor } from '../../documents/author';
import { testIds } from '../../test-ids';
import { Button } from '../../widgets/button';
import { Dialog, showDialog } from '../../widgets/dialog';
import { TextField } from '../../widgets/field';
import { text } from './texts';

/** Asks for the name if there is none yet. Answers whether there is one now. */
export async function knowsAuthor() {
  if (author.peek()) return true;
  const typed = signal('');
  const isGiven = await showDialog<boolean>((close) => (
    <Dialog
      title={text().whoAreYou}
      onSubmit={() => typed.peek().trim() && close(true)}
      onDismiss={close}
      buttons={
        <>
          <Button testId={testIds.dialogCancel} onClick={() => close()}>
            {text().cancel}
          </Button>
          <Button type="submit" kind="primary" testId={testIds.dialogConfirm}>
            {text().goOn}
          </Button>
        </>
      }
    >
      <TextField
        label={text().yourName}
        hint={text().nameHint}
        value={typed.value}
        autoFocus
        testId="comment-author"
        onInput={(name) => (typed.value = name)}
      />
    </Dialog>
  ));
  if (isGiven) setAuthor(typed.peek());
  return isGiven === true;
}

/** Stands in the preferences. */
export function AuthorField() {
  return <TextField label={text().yourName} value={author.value} onInput={setAuthor} />;
}
