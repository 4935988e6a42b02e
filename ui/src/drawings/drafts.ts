import { batch, computed, signal } from '@preact/signals';
import type { OpenDocument, Page } from '../documents/open-document';
import { whyForbidden } from '../documents/permissions';
import { refuse } from '../widgets/notices';
import { type Drawing, put } from './drawings';

/** Drawings that follow the pointer, or are being typed, and are not in their document yet. */
const drafts = signal<ReadonlyMap<number, Drawing>>(new Map());

const draftsByPage = computed(() => {
  const byPage = new Map<number, Drawing[]>();
  for (const draft of drafts.value.values())
    byPage.set(draft.page, [...(byPage.get(draft.page) ?? []), draft]);
  return byPage;
});

/** What is to be seen on a page, from bottom to top. */
export function shownOn(document: OpenDocument, page: Page): readonly Drawing[] {
  const drawings = document.drawings.on(page);
  const drawn = draftsByPage.value.get(page.id);
  if (!drawn) return drawings;
  const changed = drafts.value;
  const known = new Set(drawings.map(({ id }) => id));
  return [
    ...drawings.map((drawing) => changed.get(drawing.id) ?? drawing),
    ...drawn.filter(({ id }) => !known.has(id)),
  ];
}

export function showDrafts(drawings: readonly Drawing[]) {
  drafts.value = new Map(drawings.map((drawing) => [drawing.id, drawing]));
}

function isSame(drawing: Drawing, former: Drawing | undefined) {
  if (!former) return false;
  const { box, ...look } = drawing;
  const wasThere = JSON.stringify(box) === JSON.stringify(former.box);
  return wasThere && Object.entries(look).every(([key, value]) => former[key as keyof Drawing] === value);
}

/**
 * Takes the drafts over into the document, as one step. Changes of the same `name` that follow each
 * other closely are undone together, unless each was dragged.
 */
export function keepDrawings(document: OpenDocument, drawings: readonly Drawing[], name?: string) {
  const former = new Map(document.drawings.all.peek().map((drawing) => [drawing.id, drawing]));
  const changed = drawings.filter((drawing) => !isSame(drawing, former.get(drawing.id)));
  const wasDragged = drafts.peek().size > 0;
  const reason = whyForbidden(document, 'annotate');
  return batch(() => {
    drafts.value = new Map();
    if (reason) return refuse(reason);
    return changed.length > 0 ? document.changeDrawings(put(...changed), wasDragged ? undefined : name) : undefined;
  });
}
