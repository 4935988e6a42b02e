import { useEffect, useRef } from 'preact/hooks';
import type { CommentItem, CommentThread } from '../bridge/comments';
import type { OpenDocument } from '../documents/open-document';
import { formatTime } from '../language/pdf-date';
import { placeOf, seenRect } from '../viewer/places';
import { currentViewer } from '../viewer/viewer-view';
import { Button } from '../widgets/button';
import { confirm } from '../widgets/confirm';
import { CheckField } from '../widgets/field';
import { Icon } from '../widgets/icon';
import { MenuButton } from '../widgets/menu';
import { attempt } from '../widgets/notices';
import { author, knowsAuthor } from './author';
import { CommentEditor } from './comment-editor';
import { type Comments, commentsOf } from './comments';
import { text } from './texts';

async function showPlace(document: OpenDocument, { page, rect }: CommentItem) {
  const shown = document.pages.peek()[page];
  const place = shown && (await placeOf(document, shown));
  if (place) currentViewer.peek()?.reveal(page, seenRect(place, 'media', rect));
}

/** Deleting it deletes the answers too: those of others only after a question. */
async function removeThread(comments: Comments, { root, replies }: CommentThread) {
  const hasOthers = replies.some((reply) => reply.author !== author.peek());
  if (hasOthers && !(await confirm(text().removeThread, text().remove))) return;
  await comments.delete(root);
}

const isWriting = (comments: Comments, kind: 'reply' | 'edit', { id, page }: CommentItem) => {
  const writing = comments.writing.value;
  return writing?.kind === kind && writing.item.id === id && writing.item.page === page;
};

export function Thread({ document, thread, canChange }: {
  document: OpenDocument;
  thread: CommentThread;
  canChange: boolean;
}) {
  const comments = commentsOf(document);
  const { root, replies, resolved } = thread;
  const isChosen = comments.chosen.value === root.id;
  const element = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isChosen) element.current!.scrollIntoView({ block: 'nearest' });
  }, [isChosen]);

  function choose() {
    comments.chosen.value = root.id;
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
        onDelete={() => void removeThread(comments, thread)}
      />
      {replies.map((reply) => (
        <Comment
          key={reply.id}
          comments={comments}
          item={reply}
          canChange={canChange}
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
              if (await knowsAuthor()) comments.begin({ kind: 'reply', item: root });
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
  const edit = () => comments.begin({ kind: 'edit', item });
  return (
    <div class="comment" data-testid="comment">
      <button type="button" title={text().showOnPage} onClick={onShow}>
        <strong>{item.author || text().nameless}</strong>
        {!Number.isNaN(time) && <span class="quiet">{formatTime(time)}</span>}
      </button>
      {canChange && (
        <MenuButton
          title={text().more}
          testId="comment-menu"
          entries={() => [
            { label: text().edit, icon: 'pencil', testId: 'comment-edit', run: edit },
            { label: text().remove, icon: 'trash', testId: 'comment-delete', run: onDelete },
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
