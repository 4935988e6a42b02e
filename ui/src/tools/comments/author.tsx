import { useSignal } from '@preact/signals';
import { author, setAuthor } from '../../documents/author';
import { Answers } from '../../widgets/confirm';
import { Dialog, showDialog } from '../../widgets/dialog';
import { TextField } from '../../widgets/field';
import { text } from './texts';

/** Asks for the name if there is none yet. Answers whether there is one now. */
export async function knowsAuthor() {
  if (author.peek()) return true;
  const name = await showDialog<string>((close) => <AuthorDialog close={close} />);
  if (name) setAuthor(name);
  return name !== undefined;
}

function AuthorDialog({ close }: { close: (name?: string) => void }) {
  const typed = useSignal('');
  const isMissed = useSignal(false);
  function submit() {
    if (typed.value.trim()) close(typed.value);
    else isMissed.value = true;
  }
  return (
    <Dialog
      title={text().whoAreYou}
      onSubmit={submit}
      onDismiss={close}
      buttons={<Answers yes={text().goOn} close={close} />}
    >
      <TextField
        label={text().yourName}
        hint={text().nameHint}
        problem={isMissed.value ? text().nameFirst : undefined}
        value={typed.value}
        autoFocus
        testId="comment-author"
        onChange={(name) => {
          typed.value = name;
          isMissed.value = false;
        }}
      />
    </Dialog>
  );
}

/** Stands in the preferences. */
export function AuthorField() {
  return <TextField label={text().yourName} value={author.value} onChange={setAuthor} />;
}
