import { perform } from '../actions/action';
import type { OpenDocument } from '../documents/open-document';
import { whyNotChanged } from '../signatures/signed';
import { Button } from '../widgets/button';
import { isPlacingNote, startNote } from './note-tool';
import { textComment } from './text-comment';
import { text } from './texts';

/** Begins a comment: on the selected text if there is some, else where the next click says. */
export function AddButton({ document, inWords }: { document: OpenDocument; inWords?: boolean }) {
  const whyOff = whyNotChanged(document);
  const isOnText = textComment.isEnabled();
  const label = isOnText ? text().onText : text().add;
  return (
    <Button
      kind={inWords ? 'outlined' : undefined}
      icon={inWords ? 'comment' : 'add'}
      title={whyOff ?? `${label} (N)`}
      disabled={whyOff !== undefined}
      pressed={isPlacingNote()}
      testId={inWords ? 'draw-comment' : 'comment-add'}
      onClick={() => void perform(isOnText ? textComment : { run: startNote })}
    >
      {inWords && label}
    </Button>
  );
}
