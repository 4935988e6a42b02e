import { followPointer } from '../../widgets/follow-pointer';
import type { Row, Spot } from './tree';

/** Where a dragged bookmark would go: beside a row, or below its entry. */
export interface Drop {
  id: number;
  side: 'before' | 'inside' | 'after';
}

/** A click moves nothing, even when the hand is not quite still. */
const slack = 4;

function dropAt(list: HTMLElement, { clientX, clientY }: PointerEvent): Drop | undefined {
  const row = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('[data-bookmark]');
  if (!row || !list.contains(row)) return undefined;
  const { top, height } = row.getBoundingClientRect();
  const part = (clientY - top) / height;
  return {
    id: Number(row.dataset.bookmark),
    side: part < 0.3 ? 'before' : part > 0.7 ? 'after' : 'inside',
  };
}

export function spotOf({ side }: Drop, { entry, parent, index }: Row): Spot {
  if (side === 'inside') return { parent: entry.id, index: entry.children.length };
  return { parent, index: side === 'before' ? index : index + 1 };
}

/** Follows a bookmark from the press on it; `show` hears of every place, `end` of the last one. */
export function dragBookmark(
  list: HTMLElement,
  start: PointerEvent,
  show: (drop: Drop | undefined) => void,
  end: (drop: Drop) => void,
) {
  let drop: Drop | undefined;
  let isDragging = false;
  followPointer(
    (event) => {
      isDragging ||= Math.abs(event.clientY - start.clientY) > slack;
      if (isDragging) show((drop = dropAt(list, event)));
    },
    (isReleased) => {
      show(undefined);
      if (isReleased && drop) end(drop);
    },
  );
}
