import type { Bookmarks } from './bookmarks';
import { spotBeside } from './tree';

/** Keys of the tree. With Alt, arrows move the selected bookmark itself. */
export function pressKey(bookmarks: Bookmarks, event: KeyboardEvent, canChange: boolean) {
  const { key, altKey, ctrlKey, shiftKey } = event;
  const isMove = /^(Arrow|Home|End)/.test(key);
  const isKnown = isMove || (!altKey && ['Enter', ' ', 'F2', 'Delete'].includes(key));
  if (!isKnown || ctrlKey || shiftKey) return;
  event.preventDefault();
  if (isMove && !altKey) return moveSelection(bookmarks, key);
  const selected = bookmarks.selected.peek();
  if (!selected) return;
  if (key === 'Enter' || key === ' ') return bookmarks.follow(selected);
  if (!canChange) return;
  if (key === 'F2') return bookmarks.rename(selected);
  // A key that is held down would delete them all.
  if (key === 'Delete') return event.repeat || bookmarks.remove(selected);
  const spot = spotBeside(bookmarks.rows.peek(), selected, key);
  if (spot) bookmarks.move(selected, spot);
}

function moveSelection(bookmarks: Bookmarks, key: string) {
  const rows = bookmarks.rows.peek();
  const selected = bookmarks.selected.peek();
  const at = selected ? rows.indexOf(selected) : -1;
  const hasChildren = selected !== undefined && selected.entry.children.length > 0;
  const isOpen = hasChildren && bookmarks.open.peek().has(selected.entry.id);
  if (key === 'ArrowRight' && hasChildren && !isOpen) return bookmarks.setOpen(selected.entry, true);
  if (key === 'ArrowLeft' && isOpen) return bookmarks.setOpen(selected.entry, false);
  const next = {
    ArrowDown: at + 1,
    ArrowUp: Math.max(at - 1, 0),
    ArrowRight: hasChildren ? at + 1 : at,
    ArrowLeft: rows.findIndex(({ entry }) => entry.id === selected?.parent),
    Home: 0,
    End: rows.length - 1,
  }[key]!;
  if (rows[next]) bookmarks.select(rows[next]);
}
