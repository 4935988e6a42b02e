import { signal } from '@preact/signals';
import { type Rect, isNear } from '../bridge/boxes';
import * as commands from '../bridge/redaction';
import type { RedactArea, RedactMark } from '../bridge/redaction';

export interface MarkedArea {
  /** The `id` of its page. */
  readonly page: number;
  readonly rect: Rect;
}

/** Marks have other ids when they come back, so they are known by their places. */
export interface MarkChange {
  readonly added: readonly MarkedArea[];
  readonly removed: readonly MarkedArea[];
}

/** So many are deleted one by one: each time the answer names all that are left. */
const fewMarks = 20;

async function remove(documentId: string, known: RedactMark[], places: readonly RedactArea[]) {
  const removed = new Set<RedactMark>();
  for (const { page, rect } of places) {
    const isIt = (mark: RedactMark) =>
      mark.owned && mark.page === page && !removed.has(mark) && isNear(mark.rect, rect);
    const mark = known.find(isIt);
    if (mark) removed.add(mark);
  }
  if (removed.size <= fewMarks) {
    let left = known;
    for (const { id } of removed) left = await commands.deleteRedactMark(documentId, { markId: id });
    return left;
  }
  const others = known.filter((mark) => mark.owned && !removed.has(mark));
  const left = await commands.clearRedactMarks(documentId);
  return others.length > 0 ? commands.addRedactMarks(documentId, { marks: others }) : left;
}

/** The redaction marks of one document. Only the document changes them: see its `changeMarks`. */
export class RedactionMarks {
  /** As the last change has left them; none before the first. */
  readonly told = signal<readonly RedactMark[] | undefined>(undefined);

  constructor(private documentId: string) {}

  /** Answers the change that leads back. */
  async take({ added, removed }: MarkChange, pages: readonly { id: number }[]): Promise<MarkChange> {
    const numbers = new Map(pages.map(({ id }, index) => [id, index]));
    const placed = (areas: readonly MarkedArea[]) =>
      areas.flatMap(({ page, rect }) => {
        const number = numbers.get(page);
        return number === undefined ? [] : [{ page: number, rect }];
      });
    let marks = await commands.listRedactMarks(this.documentId);
    if (removed.length > 0) marks = await remove(this.documentId, marks, placed(removed));
    if (added.length > 0) marks = await commands.addRedactMarks(this.documentId, { marks: placed(added) });
    this.told.value = marks;
    return { added: removed, removed: added };
  }
}
