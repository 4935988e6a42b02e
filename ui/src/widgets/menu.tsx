import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { Icon, type IconName } from './icon';

export interface MenuEntry {
  label: string;
  icon?: IconName;
  keys?: string;
  disabled?: boolean;
  /** Shown as a tooltip, such as why it cannot be chosen. */
  hint?: string;
  checked?: boolean;
  testId?: string;
  run: () => void;
}

export type MenuEntries = (MenuEntry | 'line')[];

interface Place {
  left: number;
  top: number;
  /** The menu then ends at `left` instead of beginning there. */
  endsThere?: boolean;
}

/** A menu at this place of the window. It closes on a choice, Escape or a click elsewhere. */
export function Menu({ entries, place, onClose }: {
  entries: MenuEntries;
  place: Place;
  onClose: () => void;
}) {
  const element = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const menu = element.current!;
    const formerFocus = document.activeElement as HTMLElement | null;
    menu.showPopover();
    const start = place.endsThere ? place.left - menu.offsetWidth : place.left;
    const left = Math.min(start, innerWidth - menu.offsetWidth - 8);
    const top = Math.min(place.top, innerHeight - menu.offsetHeight - 8);
    menu.style.left = `${Math.max(left, 8)}px`;
    menu.style.top = `${Math.max(top, 8)}px`;
    enabledItems(menu)[0]?.focus();
    return () => formerFocus?.focus();
  }, []);

  function moveFocus(event: KeyboardEvent) {
    const items = enabledItems(element.current!);
    const index = items.indexOf(document.activeElement as HTMLElement);
    const next = {
      ArrowDown: (index + 1) % items.length,
      ArrowUp: (index - 1 + items.length) % items.length,
      Home: 0,
      End: items.length - 1,
    }[event.key];
    // Keys in a menu are the menu's, and reach no command behind it.
    event.stopPropagation();
    if (event.key === 'Tab') onClose();
    if (next === undefined) return;
    event.preventDefault();
    items[next]?.focus();
  }

  return (
    <div
      ref={element}
      class="menu"
      role="menu"
      popover="auto"
      onKeyDown={moveFocus}
      onToggle={(event) => event.newState === 'closed' && onClose()}
    >
      {entries.map((entry, index) =>
        entry === 'line' ? (
          <hr key={index} />
        ) : (
          <button
            key={index}
            type="button"
            role={entry.checked === undefined ? 'menuitem' : 'menuitemradio'}
            aria-checked={entry.checked}
            disabled={entry.disabled}
            title={entry.hint}
            data-testid={entry.testId}
            onClick={() => {
              onClose();
              entry.run();
            }}
          >
            <span class="menu-mark">
              {entry.checked ? <Icon name="check" /> : entry.icon && <Icon name={entry.icon} />}
            </span>
            <span class="menu-label">{entry.label}</span>
            {entry.keys && <kbd>{entry.keys}</kbd>}
          </button>
        ),
      )}
    </div>
  );
}

function enabledItems(menu: HTMLElement) {
  return [...menu.querySelectorAll<HTMLElement>('button:not(:disabled)')];
}

/** A button that opens a menu below or beside itself. */
export function MenuButton({ entries, title, look, side, pressed, testId, children }: {
  entries: () => MenuEntries;
  title: string;
  /** Among the large buttons of a rail it takes their look. */
  look?: 'rail';
  side?: 'below' | 'left';
  pressed?: boolean;
  testId?: string;
  children: ComponentChildren;
}) {
  const place = useSignal<Place | undefined>(undefined);
  const wasOpen = useRef(false);

  function open(button: HTMLElement) {
    const { left, top, bottom } = button.getBoundingClientRect();
    place.value = side === 'left' ? { left: left - 9, top, endsThere: true } : { left, top: bottom + 4 };
  }

  return (
    <>
      <button
        type="button"
        class={look === 'rail' ? undefined : 'button plain menu-button'}
        title={title}
        aria-haspopup="menu"
        aria-expanded={place.value !== undefined}
        aria-pressed={pressed}
        data-testid={testId}
        // Pressing the button already closes its open menu; the click must not open it again.
        onPointerDown={() => (wasOpen.current = place.value !== undefined)}
        onClick={(event) => {
          if (wasOpen.current) return void (wasOpen.current = false);
          open(event.currentTarget);
        }}
      >
        {children}
      </button>
      {place.value && (
        <Menu entries={entries()} place={place.value} onClose={() => (place.value = undefined)} />
      )}
    </>
  );
}
