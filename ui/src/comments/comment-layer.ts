import { effect } from '@preact/signals';
import type { CommentItem } from '../bridge/comments';
import { type PageLayer, putAt } from '../viewer/layers';
import { placeOf, seenRect } from '../viewer/places';
import { notifyFailure } from '../widgets/notices';
import { showTab } from '../workspace/places';
import { type Comments, commentsOf } from './comments';
import { text } from './texts';
import './comments.css';

function newMark(comments: Comments, { id, kind, author, contents }: CommentItem) {
  const mark = window.document.createElement('button');
  mark.className = 'comment-mark';
  mark.dataset.kind = kind;
  mark.dataset.comment = id;
  mark.title = contents;
  mark.ariaLabel = text().markOf(author || text().nameless, contents);
  mark.addEventListener('click', () => {
    comments.chosen.value = id;
    showTab('comments');
  });
  return mark;
}

/** What the page shows of comments answers to a click with their thread. */
export const commentLayer: PageLayer = {
  kind: 'annotations',
  show({ document, page, index, element }) {
    const comments = commentsOf(document);
    const marks = window.document.createElement('div');
    const draft = window.document.createElement('div');
    marks.className = 'comment-marks';
    draft.className = 'comment-draft';
    element.append(marks);
    const stopMarks = effect(() => {
      const shown = page.value;
      const threads = comments.threads.value;
      const here = threads?.filter(({ root }) => root.page === index.value) ?? [];
      if (here.length === 0) return marks.replaceChildren();
      placeOf(document, shown).then((place) => {
        if (!place || page.peek() !== shown || comments.threads.peek() !== threads) return;
        const elements = here.flatMap(({ root }) =>
          (root.quads.length > 0 ? root.quads : [root.rect]).map((rect, line) => {
            const mark = newMark(comments, root);
            // One stop for the Tab key, however many lines it covers.
            if (line > 0) mark.tabIndex = -1;
            putAt(mark, seenRect(place, 'media', rect));
            return mark;
          }),
        );
        marks.replaceChildren(...elements);
        markChosen(marks, comments.chosen.peek());
      }, notifyFailure);
    });
    const stopChosen = effect(() => markChosen(marks, comments.chosen.value));
    const stopDraft = effect(() => {
      const writing = comments.writing.value;
      draft.remove();
      if (writing?.kind !== 'note' || writing.page.id !== page.value.id) return;
      putAt(draft, writing.seen);
      element.append(draft);
    });
    return () => {
      stopMarks();
      stopChosen();
      stopDraft();
    };
  },
};

function markChosen(marks: HTMLElement, chosen: string | undefined) {
  for (const mark of marks.children as HTMLCollectionOf<HTMLElement>)
    mark.classList.toggle('chosen', mark.dataset.comment === chosen);
}
