import { signal } from '@preact/signals';
import { Fragment } from 'preact';
import { useEffect } from 'preact/hooks';
import { perform } from '../../actions/action';
import { failureText } from '../../bridge/failure-text';
import type { OpenDocument } from '../../documents/open-document';
import { checkOf, whyNotCommented } from '../../signatures/checking';
import { isSigned } from '../../signatures/signed';
import { DrawTools } from '../../drawings/draw-tools';
import { clearSelection } from '../../viewer/page-tool';
import { Button } from '../../widgets/button';
import { CommentEditor } from './comment-editor';
import { keyOf, commentMarksOf } from './comment-marks';
import { type Comments, commentsOf } from './comments';
import { isPlacingNote, startNote, stopNote } from './note-tool';
import { textComment } from './text-comment';
import { text } from './texts';
import { Thread } from './thread';
import { isSame, itemsOf } from './unsaved';
import './comments.css';

const hidesDone = signal(false);

/** A new note, or words for a comment that has gone meanwhile: they are not lost with it. */
function standsAlone(comments: Comments) {
  const writing = comments.writing.value;
  if (!writing || 'at' in writing) return writing !== undefined;
  return !itemsOf(comments.threads.value ?? []).some((item) => isSame(item, writing.item));
}

export function CommentsPanel({ document }: { document: OpenDocument }) {
  const comments = commentsOf(document);
  const threads = comments.threads.value;
  const failure = comments.failure.value;
  const whyOff = whyNotCommented(document);
  const { chosen } = commentMarksOf(document);
  // One that was asked for by a click on its page is shown, done or not.
  const shown = threads?.filter(
    ({ root, resolved }) => !hidesDone.value || !resolved || keyOf(document, root) === chosen,
  );
  const isAlone = standsAlone(comments);
  // What was written counts, however the panel is left.
  useEffect(
    () => () => {
      stopNote();
      void comments.finish();
    },
    [document],
  );
  return (
    <>
      <DrawTools document={document} hint={isPlacingNote() ? text().whereTo : undefined}>
        <AddButton document={document} />
      </DrawTools>
      {isSigned(document) && whyOff && checkOf(document).reports.value && <p class="quiet">{text().signed}</p>}
      <header class="comments-head">
        <h3>{text().all}</h3>
        {threads?.some(({ resolved }) => resolved) && (
          <Button
            onClick={() => {
              hidesDone.value = !hidesDone.value;
              if (chosen) clearSelection();
            }}
          >
            {hidesDone.value ? text().showDone : text().hideDone}
          </Button>
        )}
      </header>
      <div class="comments in-column" data-testid="comments">
        {isAlone && (
          <article class="card comment-thread" aria-current="true">
            <h3>{comments.draft?.kind === 'highlight' ? text().newOnText : text().newNote}</h3>
            <CommentEditor comments={comments} />
          </article>
        )}
        {shown?.map((thread, index) => {
          const { id, page } = thread.root;
          return (
            <Fragment key={`${page} ${id}`}>
              {page !== shown[index - 1]?.root.page && <h3>{text().page(page + 1)}</h3>}
              <Thread document={document} thread={thread} mayChange={!whyOff} />
            </Fragment>
          );
        })}
        {failure !== undefined && <p class="failure">{failureText(failure)}</p>}
        {!threads && failure === undefined && <p class="quiet">{text().loading}</p>}
        {threads?.length === 0 && !isAlone && !isPlacingNote() && (
          <p class="quiet">{whyOff ? text().none : `${text().none} ${text().addFirst}`}</p>
        )}
        {threads && threads.length > 0 && shown?.length === 0 && (
          <p class="quiet">{text().allDone}</p>
        )}
      </div>
    </>
  );
}

/** Begins a comment: on the selected text if there is some, else where the next click says. */
function AddButton({ document }: { document: OpenDocument }) {
  const whyOff = whyNotCommented(document);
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
