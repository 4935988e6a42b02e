import { useComputed } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import type { CommentItem, CommentThread } from '../../bridge/comments';
import type { OpenDocument } from '../../documents/open-document';
import { drawingSelection } from '../../drawings/drawing-selection';
import { formatTime } from '../../language/pdf-date';
import { isSigned } from '../../signatures/signed';
import { whoHasNotSigned } from '../../signatures/signed-comments';
import { placeOf, seenRect } from '../../viewer/places';
import { currentViewer } from '../../viewer/viewer-view';
import { Button } from '../../widgets/button';
import { CheckField } from '../../widgets/field';
import { Icon } from '../../widgets/icon';
import { MenuButton, useContextMenu } from '../../widgets/menu';
import { attempt } from '../../widgets/notices';
import { knowsAuthor } from './author';
import { CommentEditor } from './comment-editor';
import { keyOf, commentMarksOf } from './comment-marks';
import { type Comments, commentsOf } from './comments';
import { text } from './texts';
import { isSame, unsavedId } from './unsaved';

async function showPlace(document: OpenDocument, { page, rect, drawing }: CommentItem) {
  if (drawing !== undefined) return currentViewer.peek()?.reveal(page, rect);
  const shown = document.pages.peek()[page];
  const place = shown && (await placeOf(document, shown));
  if (place) currentViewer.peek()?.reveal(page, seenRect(place, 'media', rect));
}

/** Of thousands of comments, only the one that is concerned is drawn anew. */
const useIsWritten = (comments: Comments, kind: 'reply' | 'edit', item: CommentItem) =>
  useComputed(() => {
    const writing = comments.writing.value;
    return writing?.kind === kind && 'item' in writing && isSame(writing.item, item);
  }).value;

export function Thread({ document, thread, mayChange }: {
  document: OpenDocument;
  thread: CommentThread;
  mayChange: boolean;
}) {
  const comments = commentsOf(document);
  const marks = commentMarksOf(document);
  const { root, replies, resolved } = thread;
  const { drawing } = root;
  const isChosen = useComputed(() =>
    drawing === undefined
      ? marks.chosen === keyOf(document, root)
      : drawingSelection.keys.value.has(drawing),
  ).value;
  const isNew = (item: CommentItem) => !isSigned(document) || whoHasNotSigned(document, thread, item) !== '';
  const isAnswered = useIsWritten(comments, 'reply', root);
  const canChange = mayChange && root.id !== unsavedId;
  const element = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isChosen || root.id === unsavedId) element.current!.scrollIntoView({ block: 'nearest' });
  }, [isChosen]);

  function choose() {
    if (drawing === undefined) marks.call(keyOf(document, root));
    else drawingSelection.select([drawing]);
    void attempt(showPlace, () => showPlace(document, root));
  }

  return (
    <article
      ref={element}
      class="card comment-thread"
      aria-current={isChosen}
      data-done={resolved}
      data-testid="comment-thread"
    >
      <Comment
        comments={comments}
        item={root}
        later={whoHasNotSigned(document, thread, root)}
        canChange={canChange && isNew(root)}
        onShow={choose}
        onDelete={() => void comments.remove(thread)}
      />
      {replies.map((reply) => (
        <Comment
          key={reply.id}
          comments={comments}
          item={reply}
          later={whoHasNotSigned(document, thread, reply)}
          canChange={canChange && reply.id !== unsavedId && isNew(reply)}
          onShow={choose}
          onDelete={() => void comments.delete(reply)}
        />
      ))}
      {isAnswered && <CommentEditor comments={comments} />}
      {canChange && !isAnswered && (
        <footer>
          <Button
            testId="comment-reply"
            onClick={() => void comments.begin({ kind: 'reply', item: root })}
          >
            {text().reply}
          </Button>
          <CheckField
            label={text().done}
            value={resolved}
            onChange={async (isDone) => {
              if (await knowsAuthor()) await comments.setDone(root, isDone);
            }}
          />
        </footer>
      )}
    </article>
  );
}

function Comment({ comments, item, later, canChange, onShow, onDelete }: {
  comments: Comments;
  item: CommentItem;
  later: string;
  canChange: boolean;
  onShow: () => void;
  onDelete: () => void;
}) {
  const time = Date.parse(item.created ?? item.modified ?? '');
  const isEdited = useIsWritten(comments, 'edit', item);
  const edit = () => void comments.begin({ kind: 'edit', item });

  const entries = () => [
    { label: text().edit, icon: 'pencil' as const, keys: 'F2', testId: 'comment-edit', run: edit },
    { label: text().delete, icon: 'trash' as const, keys: 'Delete', testId: 'comment-delete', run: onDelete },
  ];
  const contextMenu = useContextMenu(entries);

  function pressKey(event: KeyboardEvent) {
    const run = { F2: edit, Delete: onDelete }[event.key];
    if (!run || !canChange || event.repeat) return;
    // Not for what is selected on the page.
    event.preventDefault();
    run();
  }

  return (
    <div
      class="comment"
      data-testid="comment"
      onContextMenu={canChange ? contextMenu.ask : undefined}
    >
      <button type="button" title={text().showOnPage} onClick={onShow} onKeyDown={pressKey}>
        <strong>{item.author || text().nameless}</strong>
        {!Number.isNaN(time) && <span class="quiet">{formatTime(time)}</span>}
        {later && <span class="comment-later">{later}</span>}
      </button>
      {canChange && (
        <MenuButton title={text().more} testId="comment-menu" entries={entries}>
          <Icon name="more" />
        </MenuButton>
      )}
      {isEdited ? (
        <CommentEditor comments={comments} former={item.contents} />
      ) : (
        <p
          class={item.contents ? undefined : 'quiet'}
          // Its words can be selected, too.
          onClick={() => getSelection()?.isCollapsed !== false && onShow()}
        >
          {item.contents || (item.kind === 'highlight' ? text().highlight : text().wordless)}
        </p>
      )}
      {contextMenu.menu}
    </div>
  );
}
