import { Button } from '../../widgets/button';
import { followPointer } from '../../widgets/follow-pointer';
import { PagePicture } from '../../widgets/page-picture';
import { dropPages, movePage, pages } from './scanning';
import type { ShownPicture } from './source';
import { text } from './texts';

const pictureRoom = { width: 84, height: 100 };

export function ScannedPages() {
  const list = pages.value;
  return (
    <ol class="scanned-pages" aria-label={text().scannedPages}>
      {list.map((page, index) => (
        <li key={page.id} data-testid="scanned-page" onPointerDown={(event) => drag(event, page)}>
          <span class="in-row" style={{ height: `${pictureRoom.height}px` }}>
            <PagePicture
              id={page.id}
              size={page.size}
              room={pictureRoom}
              alt={text().page(index + 1)}
              title={text().page(index + 1)}
            />
          </span>
          <div>
            <Button
              icon="chevronLeft"
              title={text().earlier(index + 1)}
              disabled={index === 0}
              onClick={(event) => moveWithFocus(event, index, index - 1)}
            />
            <Button
              icon="close"
              title={text().drop(index + 1)}
              testId="scanned-page-drop"
              onClick={(event) => dropWithFocus(event, page)}
            />
            <Button
              icon="chevronRight"
              title={text().later(index + 1)}
              testId="scanned-page-later"
              disabled={index === list.length - 1}
              onClick={(event) => moveWithFocus(event, index, index + 1)}
            />
          </div>
        </li>
      ))}
    </ol>
  );
}

/** Elements that change places lose the focus, and so does a button that ends up disabled. */
function moveWithFocus({ currentTarget }: MouseEvent, from: number, to: number) {
  const button = currentTarget as HTMLButtonElement;
  movePage(from, to);
  setTimeout(() => (button.disabled ? dropButton(button.closest('li')) : button)?.focus());
}

/** The next page can be dropped at once. */
function dropWithFocus({ currentTarget }: MouseEvent, page: ShownPicture) {
  const item = (currentTarget as Element).closest('li')!;
  const next = dropButton(item.nextElementSibling ?? item.previousElementSibling);
  (next ?? item.closest('dialog')!.querySelector<HTMLElement>('[type=submit]'))?.focus();
  dropPages([page]);
}

const dropButton = (item: Element | null) =>
  item?.querySelector<HTMLElement>('[data-testid=scanned-page-drop]');

/** Pages change places while one of them is dragged over the others. */
function drag(start: PointerEvent, page: ShownPicture) {
  if ((start.target as Element).closest('button')) return;
  const list = (start.currentTarget as Element).parentElement!;
  followPointer(({ clientX, clientY }) => {
    const below = document.elementFromPoint(clientX, clientY)?.closest('li');
    const to = below ? [...list.children].indexOf(below) : -1;
    const from = pages.peek().indexOf(page);
    if (to !== from) movePage(from, to);
  });
}
