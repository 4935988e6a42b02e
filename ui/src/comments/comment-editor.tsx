import { useEffect, useRef } from 'preact/hooks';
import { currentViewer } from '../viewer/viewer-view';
import { Button } from '../widgets/button';
import type { Comments } from './comments';
import { text } from './texts';

/** Where a comment is written, an answer, or other words for one. */
export function CommentEditor({ comments, former = '' }: { comments: Comments; former?: string }) {
  const area = useRef<HTMLTextAreaElement>(null);
  const calls = comments.calls.value;
  useEffect(() => {
    area.current!.focus();
    area.current!.scrollIntoView({ block: 'nearest' });
  }, [calls]);

  async function end(isKept: boolean) {
    const work = isKept ? comments.finish() : comments.giveUp();
    if (!comments.writing.peek()) currentViewer.peek()?.focus();
    await work;
  }

  function pressKey(event: KeyboardEvent) {
    const isKept = event.key === 'Enter' && event.ctrlKey;
    if (!isKept && event.key !== 'Escape') return;
    event.preventDefault();
    void end(isKept);
  }

  return (
    <div class="comment-editor">
      <textarea
        class="long-field"
        ref={area}
        rows={4}
        value={comments.typed.value ?? former}
        aria-label={text().words}
        data-testid="comment-text"
        onInput={(event) => comments.type(event.currentTarget.value, former)}
        onKeyDown={pressKey}
      />
      <div class="comment-buttons">
        <Button onClick={() => void end(false)}>{text().cancel}</Button>
        <Button
          kind="primary"
          title={text().saveKeys}
          disabled={comments.typed.value === undefined}
          testId="comment-save"
          onClick={() => void end(true)}
        >
          {text().save}
        </Button>
      </div>
    </div>
  );
}
