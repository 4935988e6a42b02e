import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { failureText } from '../bridge/failure-text';
import type { OpenDocument } from '../documents/open-document';
import { whyNotChanged } from '../signatures/signed';
import { goToPage } from '../viewer/viewer-view';
import { Button } from '../widgets/button';
import { Icon } from '../widgets/icon';
import { keepFocusOn } from '../widgets/keep-focus';
import { bookmarksOf } from './bookmarks';
import { type Drop, dragBookmark, spotOf } from './dragging';
import { text } from './texts';
import { type Entry, type Row, type Spot, insert, move, newEntry, remove, rename, rowsOf } from './tree';
import './bookmarks.css';

const rowId = (id: number) => `bookmark-${id}`;

/** The first one of the last page with a bookmark that the reader has reached. */
function entryOfPage(rows: readonly Row[], page: number) {
  let found: Entry | undefined;
  for (const { entry } of rows)
    if (entry.page <= page && (!found || entry.page > found.page)) found = entry;
  return found?.id;
}

export function BookmarksPanel({ document }: { document: OpenDocument }) {
  const bookmarks = bookmarksOf(document);
  const list = useRef<HTMLDivElement>(null);
  /** A new one is not among the entries until its title is entered. */
  const added = useSignal<{ entry: Entry; spot: Spot } | undefined>(undefined);
  const renamed = useSignal<number | undefined>(undefined);
  const drop = useSignal<Drop | undefined>(undefined);

  const entries = bookmarks.entries.value ?? [];
  const shown = added.value ? insert(entries, added.value.entry, added.value.spot) : entries;
  const rows = rowsOf(shown, bookmarks.open.value);
  const selected = rows.find(({ entry }) => entry.id === bookmarks.selected.value);
  const present = entryOfPage(rows, document.currentPage.value);
  const whyOff = whyNotChanged(document);
  const canChange = !whyOff && bookmarks.entries.value !== undefined;

  const selectedId = selected?.entry.id;
  useEffect(() => {
    if (selectedId === undefined) return;
    window.document.getElementById(rowId(selectedId))?.scrollIntoView({ block: 'nearest' });
  }, [selectedId, rows.length]);

  function add() {
    const page = document.currentPage.peek();
    const spot = selected
      ? { parent: selected.parent, index: selected.index + 1 }
      : { index: entries.length };
    const entry = newEntry(text().page(page + 1), page);
    added.value = { entry, spot };
    bookmarks.selected.value = entry.id;
  }

  function enterTitle({ id, title: former }: Entry, typed: string | undefined) {
    const title = typed?.trim();
    const fresh = added.peek();
    if (!fresh && renamed.peek() !== id) return;
    added.value = undefined;
    renamed.value = undefined;
    if (!title) return;
    if (fresh) void bookmarks.change(insert(entries, { ...fresh.entry, title }, fresh.spot));
    else if (title !== former) void bookmarks.change(rename(entries, id, title));
  }

  function removeRow(row: Row) {
    const at = rows.indexOf(row);
    const next = rows.slice(at + 1).find(({ level }) => level <= row.level) ?? rows[at - 1];
    bookmarks.selected.value = next?.entry.id;
    void bookmarks.change(remove(entries, row.entry.id));
  }

  function moveRow(row: Row, spot: Spot | undefined) {
    const moved = spot && move(entries, row, spot);
    if (!moved) return;
    if (spot.parent !== undefined) bookmarks.setOpen(spot.parent, true);
    void bookmarks.change(moved);
  }

  /** Beside its neighbours, below the one before it, or out of the one above it. */
  function spotBeside({ parent, index, siblings }: Row, key: string): Spot | undefined {
    const above = rows.find(({ entry }) => entry.id === parent);
    const before = rows.find((other) => other.parent === parent && other.index === index - 1);
    switch (key) {
      case 'ArrowUp':
        return index > 0 ? { parent, index: index - 1 } : undefined;
      case 'ArrowDown':
        return index + 1 < siblings ? { parent, index: index + 2 } : undefined;
      case 'ArrowRight':
        return before && { parent: before.entry.id, index: before.entry.children.length };
      case 'ArrowLeft':
        return above && { parent: above.parent, index: above.index + 1 };
      default:
        return undefined;
    }
  }

  function show({ id, page }: Entry) {
    bookmarks.selected.value = id;
    goToPage(document, page);
  }

  function selectByKey(key: string) {
    const at = selected ? rows.indexOf(selected) : -1;
    const isOpen = selected && bookmarks.open.peek().has(selected.entry.id);
    const hasChildren = selected !== undefined && selected.entry.children.length > 0;
    if (key === 'ArrowRight' && hasChildren && !isOpen) return bookmarks.setOpen(selected.entry.id, true);
    if (key === 'ArrowLeft' && hasChildren && isOpen) return bookmarks.setOpen(selected.entry.id, false);
    const next = {
      ArrowDown: Math.min(at + 1, rows.length - 1),
      ArrowUp: Math.max(at - 1, 0),
      ArrowRight: hasChildren ? at + 1 : at,
      ArrowLeft: rows.findIndex(({ entry }) => entry.id === selected?.parent),
      Home: 0,
      End: rows.length - 1,
    }[key]!;
    if (rows[next]) bookmarks.selected.value = rows[next].entry.id;
  }

  function pressKey(event: KeyboardEvent) {
    const { key, altKey, ctrlKey, shiftKey } = event;
    if (event.target !== list.current || ctrlKey || shiftKey) return;
    const isMove = /^(Arrow|Home|End)/.test(key);
    if (!isMove && (altKey || !['Enter', ' ', 'F2', 'Delete'].includes(key))) return;
    event.preventDefault();
    if (isMove && !altKey) return selectByKey(key);
    if (!selected) return;
    if (key === 'Enter' || key === ' ') return show(selected.entry);
    if (!canChange) return;
    if (isMove) moveRow(selected, spotBeside(selected, key));
    else if (key === 'F2') renamed.value = selected.entry.id;
    // One that is held down would delete them all.
    else if (!event.repeat) removeRow(selected);
  }

  function drag(row: Row, event: PointerEvent) {
    if (event.button !== 0 || !canChange || (event.target as Element).closest('input, button')) return;
    dragBookmark(
      list.current!,
      event,
      (place) => (drop.value = place),
      (place) => {
        const target = rows.find(({ entry }) => entry.id === place.id);
        if (target) moveRow(row, spotOf(place, target));
      },
    );
  }

  const failure = bookmarks.failure.value;
  const isEditing = added.value !== undefined || renamed.value !== undefined;
  return (
    <>
      <header onMouseDown={keepFocusOn(() => list.current)}>
        <Button
          icon="add"
          title={whyOff ?? text().add}
          disabled={!canChange || isEditing}
          testId="bookmark-add"
          onClick={add}
        />
        <Button
          icon="pencil"
          title={whyOff ?? text().rename}
          disabled={!canChange || !selected || isEditing}
          testId="bookmark-rename"
          onClick={() => (renamed.value = selected!.entry.id)}
        />
        <Button
          icon="trash"
          title={whyOff ?? text().remove}
          disabled={!canChange || !selected || isEditing}
          testId="bookmark-delete"
          onClick={() => removeRow(selected!)}
        />
      </header>
      <div
        ref={list}
        class="bookmarks"
        role="tree"
        tabIndex={0}
        aria-label={text().title}
        aria-description={canChange ? text().keys : undefined}
        aria-activedescendant={selected && rowId(selected.entry.id)}
        data-testid="bookmarks"
        onKeyDown={pressKey}
      >
        {rows.map((row) => {
          const { entry, level, index, siblings } = row;
          const isOpen = bookmarks.open.value.has(entry.id);
          const hasChildren = entry.children.length > 0;
          const isEdited = entry.id === (added.value?.entry.id ?? renamed.value);
          return (
            <div
              key={entry.id}
              id={rowId(entry.id)}
              class="bookmark"
              role="treeitem"
              aria-level={level + 1}
              aria-posinset={index + 1}
              aria-setsize={siblings}
              aria-expanded={hasChildren ? isOpen : undefined}
              aria-selected={row === selected}
              aria-current={entry.id === present ? 'page' : undefined}
              data-bookmark={entry.id}
              data-drop={drop.value?.id === entry.id ? drop.value.side : undefined}
              style={{ '--level': Math.min(level, 12) }}
              onPointerDown={(event) => drag(row, event)}
              onClick={() => !isEdited && show(entry)}
            >
              <button
                type="button"
                class="bookmark-fold"
                tabIndex={-1}
                aria-hidden="true"
                hidden={!hasChildren}
                onClick={(event) => {
                  event.stopPropagation();
                  bookmarks.setOpen(entry.id, !isOpen);
                }}
              >
                <Icon name="chevronDown" />
              </button>
              {isEdited ? (
                <TitleField
                  title={entry.title}
                  onEnd={(title, isByKey) => {
                    enterTitle(entry, title);
                    if (isByKey) list.current?.focus();
                  }}
                />
              ) : (
                <>
                  <span class="bookmark-title" title={entry.title}>
                    {entry.title || text().nameless}
                  </span>
                  <span class="quiet">{entry.page + 1}</span>
                </>
              )}
            </div>
          );
        })}
        {failure !== undefined && <p class="failure">{failureText(failure)}</p>}
        {rows.length === 0 && failure === undefined && (
          <p class="quiet">
            {!bookmarks.entries.value
              ? text().loading
              : whyOff
                ? text().none
                : `${text().none} ${text().addFirst}`}
          </p>
        )}
      </div>
    </>
  );
}

function TitleField({ title, onEnd }: {
  title: string;
  /** Without a title it stays as it was. */
  onEnd: (title: string | undefined, isByKey: boolean) => void;
}) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    field.current!.focus();
    field.current!.select();
  }, []);
  return (
    <input
      ref={field}
      defaultValue={title}
      aria-label={text().name}
      autocomplete="off"
      spellcheck={false}
      data-testid="bookmark-title"
      onBlur={(event) => onEnd(event.currentTarget.value, false)}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return;
        event.preventDefault();
        onEnd(event.key === 'Enter' ? event.currentTarget.value : undefined, true);
      }}
    />
  );
}
