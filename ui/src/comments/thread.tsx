import { useEffect, useRef } from 'preact/hooks';
import type { CommentItem, CommentThread } from '../bridge/comments';
import type { OpenDocument } from '../documents/open-document';
import { formatTime } from '../language/pdf-date';
import { placeOf, seenRect } from '../viewer/places';
import { currentViewer } from '../viewer/viewer-view';
import { Button } from '../widgets/button';
import { CheckField } from '../widgets/field';
import { Icon } from '../widgets/icon';
import { MenuButton } from '../widgets/menu';
import { attempt } from '../widgets/notices';
import { knowsAuthor } from './author';
import { CommentEditor } from './comment-editor';
import { keyOf, marksOf } from './comment-marks';
import { type Comments, commentsOf } from './comments';
import { text } from './texts';
import { unsavedId } from './unsaved';

async function showPlace(document: OpenDocument, { page, rect }: CommentItem) {
  const shown = document.pages.peek()[page];
  const place = shown && (await placeOf(document, shown));
  if (place) currentViewer.peek()?.reveal(page, seenRect(place, 'media', rect));
}

const isWriting = (comments: Comments, kind: 'reply' | 'edit', { id, page }: CommentItem) => {
  const writing = comments.writing.value;
  return writing !== undefined && 'item' in writing && writing.kind === kind && writing.item.id === id && writing.item.page === page;
};

export function Thread({ document, thread, mayChange }: {
  document: OpenDocument;
  thread: CommentThread;
  mayChange: boolean;
}) {
  const comments = commentsOf(document);
  const marks = marksOf(document);
  const { root, replies, resolved } = thread;
  const key = keyOf(document, root);
  const isChosen = marks.chosen === key;
  const canChange = mayChange && root.id !== unsavedId;
  const element = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isChosen) element.current!.scrollIntoView({ block: 'nearest' });
  }, [isChosen]);

  function choose() {
    marks.selection.peek().select([key]);
    void attempt(showPlace, () => showPlace(document, root));
  }

  return (
    <article
      ref={element}
      class="comment-thread"
      aria-current={isChosen}
      data-done={resolved}
      data-testid="comment-thread"
    >
      <Comment
        comments={comments}
        item={root}
        canChange={canChange}
        onShow={choose}
        onDelete={() => void comments.remove(thread)}
      />
      {replies.map((reply) => (
        <Comment
          key={reply.id}
          comments={comments}
          item={reply}
          canChange={canChange && reply.id !== unsavedId}
          onShow={choose}
          onDelete={() => void comments.delete(reply)}
        />
      ))}
      {isWriting(comments, 'reply', root) && <CommentEditor comments={comments} />}
      {canChange && !isWriting(comments, 'reply', root) && (
        <footer>
          <Button
            testId="comment-reply"
            onClick={async () => {
              if (await knowsAuthor()) await comments.begin({ kind: 'reply', item: root });
            }}
          >
            {text().reply}
          </Button>
          <CheckField
            label={text().done}
            checked={resolved}
            onChange={async (isDone) => {
              if (await knowsAuthor()) await comments.setDone(root, isDone);
            }}
          />
        </footer>
      )}
    </article>
  );
}

function Comment({ comments, item, canChange, onShow, onDelete }: {
  comments: Comments;
  item: CommentItem;
  canChange: boolean;
  onShow: () => void;
  onDelete: () => void;
}) {
  const time = Date.parse(item.created ?? item.modified ?? '');
  const edit = () => void comments.begin({ kind: 'edit', item });

  function pressKey(event: KeyboardEvent) {
    const run = { F2: edit, Delete: onDelete }[event.key];
    if (!run || !canChange || event.repeat) return;
    // Not for what is selected on the page.
    event.preventDefault();
    run();
  }

  return (
    <div class="comment" data-testid="comment">
      <button type="button" title={text().showOnPage} onClick={onShow} onKeyDown={pressKey}>
        <strong>{item.author || text().nameless}</strong>
        {!Number.isNaN(time) && <span class="quiet">{formatTime(time)}</span>}
      </button>
      {canChange && (
        <MenuButton
          title={text().more}
          testId="comment-menu"
          entries={() => [
            { label: text().edit, icon: 'pencil', keys: 'F2', testId: 'comment-edit', run: edit },
            { label: text().remove, icon: 'trash', keys: 'Delete', testId: 'comment-delete', run: onDelete },
          ]}
        >
          <Icon name="more" />
        </MenuButton>
      )}
      {isWriting(comments, 'edit', item) ? (
        <CommentEditor comments={comments} former={item.contents} />
      ) : (
        <p class={item.contents ? undefined : 'quiet'}>{item.contents || text().wordless}</p>
      )}
    </div>
  );
}
