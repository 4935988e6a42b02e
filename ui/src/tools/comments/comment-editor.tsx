import { useLayoutEffect, useRef } from 'preact/hooks';
import { onKeys } from '../../actions/keys';
import { currentViewer } from '../../viewer/viewer-view';
import { author } from '../../documents/author';
import { Button } from '../../widgets/button';
import { TextField } from '../../widgets/field';
import type { Comments } from './comments';
import { text } from './texts';

/** Where a comment is written, an answer, or other words for one. */
export function CommentEditor({ comments, former = '' }: { comments: Comments; former?: string }) {
  const area = useRef<HTMLTextAreaElement>(null);
  /** Asked beside the first words, and not before them: nothing that is being typed is lost to it. */
  const asksName = useRef(author.peek() === '');
  const calls = comments.calls.value;
  const stored = comments.saved.value?.contents ?? former;
  useLayoutEffect(() => {
    area.current!.focus();
    area.current!.scrollIntoView({ block: 'nearest' });
  }, [calls]);

  async function end(isKept: boolean) {
    const work = isKept ? comments.finish() : comments.giveUp();
    if (!comments.writing.peek()) currentViewer.peek()?.focus();
    await work;
  }

  const keep = () => void end(true);
  return (
    // Escape leaves the comment as it leaves a form field: what was written stays.
    <div class="comment-editor" onKeyDown={onKeys({ Escape: keep, 'Ctrl+Enter': keep })}>
      {asksName.current && (
        <TextField
          label={text().yourName}
          hint={text().nameHint}
          value={author.value}
          testId="comment-author"
          onChange={(name) => comments.typeName(name)}
        />
      )}
      <textarea
        class="long-field"
        ref={area}
        rows={4}
        value={comments.typed.value ?? stored}
        aria-label={text().words}
        data-testid="comment-text"
        onInput={(event) => comments.type(event.currentTarget.value, stored)}
      />
      <div class="panel-buttons comment-buttons">
        <Button onClick={() => void end(false)}>{text().cancel}</Button>
        <Button
          kind="primary"
          title={text().saveKeys}
          disabled={comments.typed.value === undefined}
          testId="comment-save"
          onClick={keep}
        >
          {text().save}
        </Button>
      </div>
    </div>
  );
}
