import { useEffect, useRef } from 'preact/hooks';
import type { OpenDocument } from '../documents/open-document';
import { showRow, useRowsInSight } from '../widgets/long-list';
import type { Results } from './results';
import { type Search, searchIn } from './search';
import { text } from './texts';
import { useWordsAround } from './words-around';
import './search.css';

const rowHeight = 64;

/** Every place with the words around it. Only rows in sight exist, however many places there are. */
export function SearchList({ document }: { document: OpenDocument }) {
  const search = searchIn(document);
  const list = useRef<HTMLDivElement>(null);
  const sight = useRowsInSight(list);
  const results = search.results.value;
  const count = results?.count ?? 0;

  const present = search.index.value;
  useEffect(() => showRow(list.current!, present * rowHeight, rowHeight), [results, present]);

  const first = Math.max(Math.floor(sight.top / rowHeight), 0);
  const last = Math.min(Math.ceil(sight.bottom / rowHeight), count);
  const rows = Array.from({ length: Math.max(last - first, 0) }, (_, index) => first + index);
  return (
    <div
      ref={list}
      class="search-list"
      role={count > 0 ? 'listbox' : 'group'}
      tabIndex={0}
      aria-label={text().list}
      aria-activedescendant={count > 0 ? rowId(present) : undefined}
      data-testid="search-results"
      onKeyDown={(event) => moveWithKeys(event, search)}
    >
      {count === 0 && <p class="quiet">{text().emptyList}</p>}
      <div style={{ height: `${count * rowHeight}px` }}>
        {rows.map((index) => (
          <Row key={index} search={search} results={results!} index={index} />
        ))}
      </div>
    </div>
  );
}

const rowId = (index: number) => `search-row-${index}`;

function moveWithKeys(event: KeyboardEvent, search: Search) {
  const count = search.results.peek()?.count ?? 0;
  const index = search.index.peek();
  const next = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: count - 1 }[event.key];
  if (next === undefined || count === 0) return;
  event.preventDefault();
  search.goTo(Math.min(Math.max(next, 0), count - 1));
}

function Row({ search, results, index }: { search: Search; results: Results; index: number }) {
  const words = useWordsAround(search.document, results, index);
  const { page } = results.match(index)!;
  return (
    <div
      id={rowId(index)}
      class="search-result"
      role="option"
      aria-selected={index === search.index.value}
      style={{ top: `${index * rowHeight}px`, height: `${rowHeight}px` }}
      onClick={() => search.goTo(index)}
    >
      <p class="two-lines">
        {words?.before}
        <mark>{words?.found}</mark>
        {words?.after}
      </p>
      <span class="quiet">{text().page(page + 1)}</span>
    </div>
  );
}
