import { type EmptyCell, emptyCells } from '../../bridge/text';
import type { PageText } from '../../text/page-text';
import type { Paragraph } from '../../text/paragraph';
import type { PageView } from '../../viewer/layers';

/** What people can type into: a paragraph, or an empty cell of a table. */
export interface TypingPlace extends Paragraph {
  isEmptyCell?: boolean;
}

const known = new WeakMap<PageText, Promise<TypingPlace[]>>();

/** In reading order. */
export function typingPlaces({ document, index }: PageView, text: PageText): Promise<TypingPlace[]> {
  let places = known.get(text);
  if (!places) {
    const cells = emptyCells(document.id, { page: index.peek() }).catch(() => []);
    const paragraphs = text.paragraphs.filter(({ block }) => block.editable);
    known.set(text, (places = cells.then((found) => withCells(paragraphs, found))));
  }
  return places;
}

function withCells(paragraphs: readonly Paragraph[], cells: readonly EmptyCell[]) {
  const places: TypingPlace[] = [...paragraphs];
  for (const { cell, like } of cells) {
    const model = paragraphs.find(({ block }) => block.id === like)?.block;
    if (!model) continue;
    const runs = [{ ...model.runs[0]!, text: '', charBoxes: [] }];
    const block = { ...model, bbox: cell, cell, runs, objectIds: [] };
    const isBehind = (other: TypingPlace) => {
      const { x = 0, y = 0, height = 0 } = other.block.cell ?? {};
      const isInRow = Math.abs(y - cell.y) < cell.height / 2 && height > 0;
      return isInRow ? x > cell.x : y > cell.y;
    };
    const next = places.findIndex(isBehind);
    places.splice(next < 0 ? places.length : next, 0, { start: 0, end: 0, lines: [], block, isEmptyCell: true });
  }
  return places;
}
