import { perform } from '../../actions/action';
import type { OpenDocument } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import { Button } from '../../widgets/button';
import { isPlacingNote, startNote } from './note-tool';
import { textComment } from './text-comment';
import { text } from './texts';

/** Begins a comment: on the selected text if there is some, else where the next click says. */
export function AddButton({ document }: { document: OpenDocument }) {
  const whyOff = whyNotChanged(document, 'annotate');
  const isOnText = textComment.isEnabled();
  return (
    <Button
      icon="comment"
      title={whyOff ?? `${isOnText ? text().onText : text().add} (N)`}
      disabled={whyOff !== undefined}
      pressed={isPlacingNote()}
      testId="comment-add"
      onClick={() => void perform(isOnText ? textComment : { run: () => startNote('button') })}
    />
  );
}
