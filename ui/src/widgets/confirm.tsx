import type { ComponentChildren } from 'preact';
import { texts } from '../language/language';
import { Button } from './button';
import { Dialog, showDialog } from './dialog';

const text = texts({
  title: ['Please confirm', 'Potvrda'],
});

/** The last buttons of a dialog: one gives up, the other submits. */
export function Answers({ yes, close, isOff, isForGood = false }: {
  yes: string;
  close: () => void;
  /** There is nothing to submit yet. */
  isOff?: boolean;
  /** Begins on "Cancel": a second press of the Enter that has led here must not agree to it. */
  isForGood?: boolean;
}) {
  return (
    <>
      <Button autoFocus={isForGood} testId="dialog-cancel" onClick={() => close()}>
        {text().cancel}
      </Button>
      <Button type="submit" kind="primary" testId="dialog-confirm" disabled={isOff}>
        {yes}
      </Button>
    </>
  );
}

/** Asks before something that cannot be taken back; `details` stand below the question. */
export async function confirm(
  question: string,
  yes: string,
  details?: ComponentChildren,
): Promise<boolean> {
  const answer = await showDialog<boolean>((close) => (
    <Dialog
      title={text().title}
      onSubmit={() => close(true)}
      onDismiss={close}
      buttons={<Answers yes={yes} close={close} isForGood />}
    >
      <p>{question}</p>
      {details}
    </Dialog>
  ));
  return answer ?? false;
}

/**
 * The same with a third way out, one that loses something: "Don't save". `concerned` names what it is
 * about, if that is more than one thing.
 */
export function choose(
  title: string,
  hint: string,
  loss: string,
  yes: string,
  concerned: readonly string[] = [],
) {
  return showDialog<'yes' | 'loss'>((close) => (
    <Dialog
      title={title}
      onSubmit={() => close('yes')}
      onDismiss={close}
      buttons={
        <>
          <Button kind="danger" testId="dialog-discard" onClick={() => close('loss')}>
            {loss}
          </Button>
          <span class="spacer" />
          <Answers yes={yes} close={close} />
        </>
      }
    >
      {concerned.length > 0 && (
        <ul class="concerned">
          {concerned.map((name, index) => (
            <li key={index}>{name}</li>
          ))}
        </ul>
      )}
      <p>{hint}</p>
    </Dialog>
  ));
}
