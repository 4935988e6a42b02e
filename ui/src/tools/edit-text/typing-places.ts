import { type EmptyCell, emptyCells } from '../../bridge/text';
import type { PageText } from '../../text/page-text';
import type { Paragraph } from '../../text/paragraph';
import type { PageView } from '../../viewer/layers';
import { type PagePoint, type Rect, around, holdsPoint } from '../../viewer/places';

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

export const beginsAt = (one: Rect, other: Rect) => one.x === other.x && one.y === other.y;

/** The next one before or behind it that can be typed into; none at the ends of the page. */
export function paragraphBeside(paragraphs: readonly TypingPlace[], own: TypingPlace, step: 1 | 0 | -1) {
  const { bbox, objectIds } = own.block;
  // What was typed into an empty cell is a paragraph by now.
  const isInside = ({ x, y, width, height }: Rect) => holdsPoint(bbox, x + width / 2, y + height / 2);
  const isOwn = ({ block }: TypingPlace) =>
    own.isEmptyCell ? isInside(block.bbox) : block.objectIds.some((id) => objectIds.includes(id));
  let index = step > 0 ? paragraphs.findLastIndex(isOwn) : paragraphs.findIndex(isOwn);
  if (index < 0) return undefined;
  do index += step;
  while (step !== 0 && paragraphs[index]?.block.overImage);
  return paragraphs[index];
}

/**
 * Within its frame, or else in the empty part of its cell, or a little beside it. Slanted words lie over
 * the lines that people read, and get what is left.
 */
export function paragraphAt(paragraphs: readonly TypingPlace[], { page, x, y }: PagePoint) {
  const isWithin = (reach: number) => {
    const [across, down] = [reach / page.width, reach / page.height];
    return ({ block: { bbox }, band }: TypingPlace) => {
      if (band) return band.isWithin(down, x, y);
      const { width, height } = bbox;
      const around = { x: bbox.x - across, y: bbox.y - down, width: width + 2 * across, height: height + 2 * down };
      return holdsPoint(around, x, y);
    };
  };
  const distance = ({ block: { bbox } }: TypingPlace) => Math.max(bbox.y - y, y - bbox.y - bbox.height);
  const inCell = paragraphs
    .filter(({ block: { cell }, band }) => cell && !band && holdsPoint(cell, x, y))
    .sort((one, other) => distance(one) - distance(other));
  const slanted = paragraphs.filter(({ band }) => band);
  const others = paragraphs.filter(({ band }) => !band);
  return (
    others.findLast(isWithin(0)) ??
    inCell[0] ??
    slanted.findLast(isWithin(0)) ??
    paragraphs.findLast(isWithin(3))
  );
}

/** The cell that it has for itself. */
export function ownCell({ block }: TypingPlace, paragraphs: readonly TypingPlace[]): Rect | undefined {
  const { cell } = block;
  if (!cell) return undefined;
  const isShared = paragraphs.some(
    (other) => other.block !== block && other.block.cell && beginsAt(other.block.cell, cell),
  );
  return isShared ? undefined : around([block.bbox, cell]);
}
