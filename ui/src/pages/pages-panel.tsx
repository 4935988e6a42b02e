import { effect } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { isNarrow, isPagesPanelLarge } from '../workspace/places';
import { type DropTarget, addDropTarget, dropTarget, filesOver } from '../files/dropping';
import type { OpenDocument } from '../documents/open-document';
import type { PageCommand } from '../tools/tool';
import { currentViewer, goToPage } from '../viewer/viewer-view';
import { Button } from '../widgets/button';
import { keepFocusOn } from '../workspace/keep-focus';
import {
  type MenuEntries,
  type MenuEntry,
  MenuButton,
  useContextMenu,
  withReasonsOnce,
} from '../widgets/menu';
import { Icon } from '../widgets/icon';
import { attempt, refuse } from '../widgets/notices';
import {
  moveToEnd,
  moveToStart,
  pageCommands,
  pageMenu,
  performOnPages,
  remove,
  whyNotArranged,
  whyOff,
} from './page-commands';
import { insertFiles, movePages, selectedIndices } from './page-edits';
import { text } from './texts';
import { Thumbnails } from './thumbnails';
import './pages.css';

const keys: Record<string, PageCommand> = { Delete: remove };
const altKeys: Record<string, PageCommand> = {
  ArrowUp: moveToStart,
  ArrowLeft: moveToStart,
  ArrowDown: moveToEnd,
  ArrowRight: moveToEnd,
};

const cellWidth = { small: 124, large: 176 };

export function PagesPanel({ document }: { document: OpenDocument }) {
  const isLarge = isPagesPanelLarge.value;
  const scroller = useRef<HTMLDivElement>(null);
  const contextMenu = useContextMenu(() => menuEntries(document));

  /** What is done with the mouse on the list itself. */
  async function arrange(work: () => Promise<unknown>) {
    const reason = whyNotArranged(document);
    if (reason) return refuse(reason);
    await attempt(arrange, work);
  }

  useLayoutEffect(() => {
    const thumbnails = new Thumbnails(
      scroller.current!,
      document,
      isLarge ? cellWidth.large : cellWidth.small,
      {
        show: (index) => goToPage(document, index),
        read(index) {
          goToPage(document, index);
          isPagesPanelLarge.value = false;
          currentViewer.value?.focus();
        },
        move: (target) =>
          void arrange(() => movePages(document, selectedIndices(document), target)),
        menu: contextMenu.askAt,
      },
    );
    if (isLarge) scroller.current!.focus();
    const target: DropTarget = {
      takes: ({ x, y }) => scroller.current!.contains(window.document.elementFromPoint(x, y)),
      drop: (paths, point) =>
        arrange(() => insertFiles(document, thumbnails.gapAt(point), paths)),
    };
    const cleanUp = [
      addDropTarget(target),
      effect(() => thumbnails.markGap(dropTarget.value === target ? filesOver.value : undefined)),
      () => thumbnails.close(),
    ];
    return () => cleanUp.forEach((task) => task());
  }, [document, isLarge]);

  return (
    <>
      <header class="pages-toolbar" onMouseDown={keepFocusOn(() => scroller.current)}>
        {isLarge ? <LargeToolbar document={document} /> : <SmallToolbar document={document} />}
      </header>
      <div
        ref={scroller}
        class="thumbnails"
        tabIndex={0}
        role="listbox"
        aria-multiselectable="true"
        aria-label={text().pages}
        data-testid="thumbnails"
        onKeyDown={(event) => {
          if (event.key === 'Escape' && isLarge) {
            event.preventDefault();
            if (document.selection.value.size > 0) document.selection.value = new Set();
            else isPagesPanelLarge.value = false;
            return;
          }
          const command = (event.altKey ? altKeys : keys)[event.key];
          if (!command) return;
          event.preventDefault();
          // The next page is selected then: a key held down would delete them all.
          if (event.repeat && command === remove) return;
          void performOnPages(command, document);
        }}
      />
      {contextMenu.menu}
    </>
  );
}

function SmallToolbar({ document }: { document: OpenDocument }) {
  return (
    <>
      <CommandButtons commands={pageCommands[0]!} document={document} />
      <span class="spacer" />
      <MenuButton title={text().more} testId="pages-menu" entries={() => menuEntries(document)}>
        <Icon name="more" />
      </MenuButton>
      <Button
        icon="expand"
        title={text().enlarge}
        testId="organise-pages"
        onClick={() => (isPagesPanelLarge.value = true)}
      />
    </>
  );
}

function LargeToolbar({ document }: { document: OpenDocument }) {
  const count = document.selection.value.size;
  return (
    <>
      <div class="groups">
        {pageCommands.map((commands, index) => (
          <div class="group" key={index}>
            <CommandButtons commands={commands} document={document} withLabels={!isNarrow.value} />
          </div>
        ))}
      </div>
      <span class="spacer" />
      <span class="quiet selected-count" data-widest={text().selected(document.pages.value.length)}>
        {count > 0 && text().selected(count)}
      </span>
      <Button
        icon="collapse"
        kind="outlined"
        testId="organise-pages"
        onClick={() => (isPagesPanelLarge.value = false)}
      >
        {text().done}
      </Button>
    </>
  );
}

function CommandButtons({ commands, document, withLabels }: {
  commands: PageCommand[];
  document: OpenDocument;
  withLabels?: boolean;
}) {
  return commands.map((command) => {
    const reason = whyOff(command, document);
    return (
      <Button
        key={command.name}
        icon={command.icon}
        title={reason ? `${command.label()}. ${reason}` : command.label()}
        disabled={reason !== undefined}
        testId={command.name}
        onClick={() => void performOnPages(command, document)}
      >
        {withLabels && command.label()}
      </Button>
    );
  });
}

function menuEntries(document: OpenDocument): MenuEntries {
  const groups = pageMenu().map((commands) => commands.map((command) => menuEntry(command, document)));
  return withReasonsOnce(groups.flatMap((group, index) => (index ? ['line', ...group] : group)));
}

function menuEntry(command: PageCommand, document: OpenDocument): MenuEntry {
  const reason = whyOff(command, document);
  const isLasting = Boolean(command.whyOff?.(document));
  return {
    label: command.label(),
    icon: command.icon,
    keys: command.keys,
    disabled: reason !== undefined,
    hint: isLasting ? reason : undefined,
    aside: isLasting ? undefined : reason,
    testId: command.name,
    run: () => void performOnPages(command, document),
  };
}
