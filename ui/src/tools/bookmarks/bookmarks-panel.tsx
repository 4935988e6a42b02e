import { type Signal, useSignal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { onKeys } from '../../actions/keys';
import { failureText } from '../../bridge/failure-text';
import type { OpenDocument } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import { Button } from '../../widgets/button';
import { Icon } from '../../widgets/icon';
import { useContextMenu } from '../../widgets/menu';
import { keepFocusOn } from '../../workspace/keep-focus';
import { type Bookmarks, bookmarksOf } from './bookmarks';
import { type Drop, dragBookmark, spotOf } from './dragging';
import { text } from './texts';
import { type Entry, type Row, entryOfPage } from './tree';
import { pressKey } from './tree-keys';
import './bookmarks.css';

const rowId = (id: number) => `bookmark-${id}`;

export function BookmarksPanel({ document }: { document: OpenDocument }) {
  const bookmarks = bookmarksOf(document);
  const list = useRef<HTMLDivElement>(null);
  const drop = useSignal<Drop | undefined>(undefined);
  const rows = bookmarks.rows.value;
  const selected = bookmarks.selected.value?.entry.id;
  const present = entryOfPage(rows, document.currentPage.value);
  const edited = bookmarks.edited.value;
  const whyOff = whyNotChanged(document, 'assemble');
  const canChange = !whyOff && bookmarks.entries.value !== undefined;

  useEffect(() => {
    if (selected === undefined) return;
    window.document.getElementById(rowId(selected))?.scrollIntoView({ block: 'nearest' });
  }, [selected, rows.length]);

  // The keys go on in the list.
  useLayoutEffect(() => {
    if (edited === undefined) return undefined;
    return () => {
      if (window.document.activeElement === window.document.body) list.current?.focus();
    };
  }, [edited]);

  return (
    <>
      <header onMouseDown={keepFocusOn(() => list.current)}>
        <Buttons bookmarks={bookmarks} canChange={canChange} whyOff={whyOff} />
      </header>
      <div
        ref={list}
        class="bookmarks"
        role={rows.length > 0 ? 'tree' : 'group'}
        tabIndex={0}
        aria-label={text().title}
        aria-description={canChange ? text().keys : undefined}
        aria-activedescendant={selected === undefined ? undefined : rowId(selected)}
        data-testid="bookmarks"
        onKeyDown={(event) =>
          event.target === list.current && pressKey(bookmarks, event, canChange)
        }
      >
        {rows.map((row) => (
          <Bookmark
            key={row.entry.id}
            bookmarks={bookmarks}
            row={row}
            list={list}
            drop={drop}
            canChange={canChange}
            isPresent={row.entry.id === present}
          />
        ))}
        {rows.length === 0 && <Empty bookmarks={bookmarks} canChange={canChange} />}
      </div>
    </>
  );
}

function Empty({ bookmarks, canChange }: { bookmarks: Bookmarks; canChange: boolean }) {
  const failure = bookmarks.failure.value;
  if (failure !== undefined) return <p class="failure">{failureText(failure)}</p>;
  if (!bookmarks.entries.value) return <p class="quiet">{text().loading}</p>;
  return <p class="quiet">{canChange ? `${text().none} ${text().addFirst}` : text().none}</p>;
}

function Buttons({ bookmarks, canChange, whyOff }: {
  bookmarks: Bookmarks;
  canChange: boolean;
  whyOff?: string;
}) {
  const selected = bookmarks.selected.value;
  const isOff = !canChange || bookmarks.edited.value !== undefined;
  return (
    <>
      <Button
        icon="add"
        title={whyOff ?? text().add}
        disabled={isOff}
        testId="bookmark-add"
        onClick={() => bookmarks.add()}
      />
      <Button
        icon="pencil"
        title={whyOff ?? `${text().rename} (F2)`}
        disabled={isOff || !selected}
        onClick={() => bookmarks.rename(selected!)}
      />
      <Button
        icon="trash"
        title={whyOff ?? text().delete}
        disabled={isOff || !selected}
        onClick={() => bookmarks.remove(selected!)}
      />
    </>
  );
}

function Bookmark({ bookmarks, row, list, drop, canChange, isPresent }: {
  bookmarks: Bookmarks;
  row: Row;
  list: RefObject<HTMLDivElement | null>;
  drop: Signal<Drop | undefined>;
  canChange: boolean;
  isPresent: boolean;
}) {
  const { entry, level, index, siblings } = row;
  const isOpen = bookmarks.open.value.has(entry.id);
  const hasChildren = entry.children.length > 0;
  const isEdited = bookmarks.edited.value === entry.id;

  function drag(event: PointerEvent) {
    if (event.button !== 0 || !canChange || (event.target as Element).closest('input, button')) return;
    const show = (place: Drop | undefined) => (drop.value = place);
    dragBookmark(list.current!, event, show, (place) => {
      const target = bookmarks.rows.peek().find((other) => other.entry.id === place.id);
      if (target) bookmarks.move(row, spotOf(place, target));
    });
  }

  const contextMenu = useContextMenu(() => [
    { label: text().rename, icon: 'pencil', keys: 'F2', run: () => bookmarks.rename(row) },
    { label: text().delete, icon: 'trash', keys: 'Delete', run: () => void bookmarks.remove(row) },
  ]);

  return (
    <>
      <div
        id={rowId(entry.id)}
        class="bookmark in-row"
        role="treeitem"
        aria-level={level + 1}
        aria-posinset={index + 1}
        aria-setsize={siblings}
        aria-expanded={hasChildren ? isOpen : undefined}
        aria-selected={row === bookmarks.selected.value}
        aria-current={isPresent ? 'page' : undefined}
        data-bookmark={entry.id}
        data-drop={drop.value?.id === entry.id ? drop.value.side : undefined}
        style={{ '--level': Math.min(level, 12) }}
        onPointerDown={drag}
        onClick={() => !isEdited && bookmarks.follow(row)}
        onContextMenu={(event) => {
          if (!canChange || isEdited) return;
          bookmarks.select(row);
          contextMenu.ask(event);
        }}
      >
        <button
          type="button"
          class="bookmark-fold"
          tabIndex={-1}
          aria-hidden="true"
          hidden={!hasChildren}
          onClick={(event) => {
            event.stopPropagation();
            bookmarks.setOpen(entry, !isOpen);
          }}
        >
          <Icon name="chevronDown" />
        </button>
        {isEdited ? (
          <TitleField bookmarks={bookmarks} entry={entry} />
        ) : (
          <>
            <span class="bookmark-title one-line" title={entry.title}>
              {entry.title || text().untitled}
            </span>
            <span class="quiet">{entry.page + 1}</span>
          </>
        )}
      </div>
      {contextMenu.menu}
    </>
  );
}

function TitleField({ bookmarks, entry }: { bookmarks: Bookmarks; entry: Entry }) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    field.current!.focus();
    field.current!.select();
  }, []);
  return (
    <input
      ref={field}
      defaultValue={entry.title}
      aria-label={text().name}
      autocomplete="off"
      spellcheck={false}
      data-testid="bookmark-title"
      onInput={(event) => bookmarks.type(entry, event.currentTarget.value)}
      onBlur={() => bookmarks.leaveTitle()}
      onKeyDown={onKeys({
        Enter: () => bookmarks.leaveTitle(),
        Escape: () => bookmarks.giveUpTitle(),
      })}
    />
  );
}
