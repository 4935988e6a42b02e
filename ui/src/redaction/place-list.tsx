import type { ComponentChildren } from 'preact';
import { useEffect, useMemo, useRef } from 'preact/hooks';
import type { OpenDocument, Page } from '../documents/open-document';
import { useRowsInSight } from '../widgets/long-list';

interface Listed {
  key: string;
  page: Page;
}

const headingHeight = 34;
const rowHeight = 46;

type Row<Place> = { top: number; page: Page; place?: Place };

function layOut<Place extends Listed>(places: readonly Place[]) {
  const rows: Row<Place>[] = [];
  let top = 0;
  let page: Page | undefined;
  for (const place of places) {
    if (place.page.id !== page?.id) {
      page = place.page;
      rows.push({ top, page });
      top += headingHeight;
    }
    rows.push({ top, page, place });
    top += rowHeight;
  }
  return { rows, height: top };
}

/**
 * Places of a document by page. It scrolls with the panel around it, and only rows in sight exist,
 * however many places there are.
 */
export function PlaceList<Place extends Listed>(props: {
  document: OpenDocument;
  /** In the order of their pages. */
  places: readonly Place[];
  label: string;
  testId?: string;
  chosen?: string;
  /** Those that count as selected. */
  isTicked?: (place: Place) => boolean;
  onChoose: (place: Place) => void;
  /** Answers whether the key has done something with the chosen place. */
  onKey: (key: string, place: Place) => boolean;
  heading: (pageNumber: number, page: Page) => ComponentChildren;
  children: (place: Place) => ComponentChildren;
}) {
  const { document: shown, places, chosen, isTicked, onChoose, onKey, heading, children } = props;
  const list = useRef<HTMLDivElement>(null);
  const sight = useRowsInSight(list, '.tool-panel-body');
  const { rows, height } = useMemo(() => layOut(places), [places]);
  const numbers = useMemo(
    () => new Map(shown.pages.value.map(({ id }, index) => [id, index + 1])),
    [shown.pages.value],
  );

  const index = places.findIndex(({ key }) => key === chosen);
  useEffect(() => {
    const row = rows.find(({ place }) => place && place.key === chosen);
    if (row) showRow(list.current!, row.top);
  }, [chosen]);

  function pressed(event: KeyboardEvent) {
    // Buttons in the rows have their own keys.
    if (event.target !== event.currentTarget) return;
    const step = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: places.length - 1 };
    const next = places[Math.min(Math.max(step[event.key as 'Home'] ?? -2, -1), places.length - 1)];
    const present = places[index];
    if (next) onChoose(next);
    else if (!(event.key in step) && !(present && onKey(event.key, present))) return;
    event.preventDefault();
  }

  return (
    <div
      ref={list}
      class="place-list"
      role="grid"
      tabIndex={0}
      aria-label={props.label}
      aria-rowcount={rows.length}
      aria-activedescendant={index >= 0 ? `place-${chosen}` : undefined}
      data-testid={props.testId}
      style={{ height: `${height}px` }}
      onKeyDown={pressed}
    >
      {rows
        .filter(({ top }) => top + rowHeight > sight.top && top < sight.bottom)
        .map(({ top, page, place }) =>
          place ? (
            <div
              key={place.key}
              id={`place-${place.key}`}
              class="place-row in-row"
              role="row"
              aria-current={place.key === chosen}
              aria-selected={isTicked?.(place)}
              style={{ top: `${top}px`, height: `${rowHeight}px` }}
              onClick={() => onChoose(place)}
            >
              {children(place)}
            </div>
          ) : (
            <div
              key={`page ${page.id}`}
              class="place-heading in-row"
              role="row"
              style={{ top: `${top}px`, height: `${headingHeight}px` }}
            >
              {heading(numbers.get(page.id) ?? 0, page)}
            </div>
          ),
        )}
    </div>
  );
}

function showRow(list: HTMLElement, top: number) {
  const scroller = list.closest('.tool-panel-body')!;
  const view = scroller.getBoundingClientRect();
  // The buttons at the end of the panel lie over the list.
  const end = scroller.querySelector('.tool-panel-end')?.getBoundingClientRect().top ?? view.bottom;
  const rowTop = list.getBoundingClientRect().top + top;
  if (rowTop < view.top) scroller.scrollTop += rowTop - view.top - headingHeight;
  else if (rowTop + rowHeight > end) scroller.scrollTop += rowTop + rowHeight - end;
}
