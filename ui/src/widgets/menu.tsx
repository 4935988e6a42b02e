import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { asksForMenu } from '../actions/keys';
import { listen } from './element';
import { Icon, type IconName } from './icon';

export interface MenuEntry {
  label: string;
  icon?: IconName;
  keys?: string;
  disabled?: boolean;
  /** Below the label, such as why it cannot be chosen. */
  hint?: string;
  /** Beside the label: it comes and goes while people work, and no other entry is to move for it. */
  aside?: string;
  checked?: boolean;
  testId?: string;
  run: () => void;
}

/** A `note` is only to be read. */
export type MenuEntries = (MenuEntry | { note: string } | 'line')[];

const hintOf = (entry: MenuEntries[number]) =>
  typeof entry === 'object' && 'hint' in entry ? entry.hint : undefined;

/**
 * A reason that the first entry shares with others is told once, above them all. Others stand with
 * each of their entries: above, they would seem to hold for what can be chosen.
 */
export function withReasonsOnce(entries: MenuEntries): MenuEntries {
  const hints = entries.map(hintOf);
  const [shared] = hints;
  if (!shared || hints.lastIndexOf(shared) === 0) return entries;
  const others = entries.map((entry) =>
    hintOf(entry) === shared ? { ...(entry as MenuEntry), hint: undefined } : entry,
  );
  return [{ note: shared }, ...others];
}

interface Place {
  left: number;
  top: number;
  /** The menu then ends at `left` instead of beginning there. */
  endsThere?: boolean;
}

/** A menu at this place of the window. It closes on a choice, Escape or a press elsewhere. */
function Menu({ entries, place, opener, onClose }: {
  entries: () => MenuEntries;
  place: Place;
  /** Closes the menu itself when it is pressed again. */
  opener?: HTMLElement;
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
    (enabledItems(menu)[0] ?? menu).focus();
    const pressed = ({ target }: PointerEvent) => {
      if (![menu, opener].some((part) => part?.contains(target as Node))) onClose();
    };
    const stopWatching = listen(window, 'pointerdown', pressed, { capture: true });
    return () => {
      stopWatching();
      formerFocus?.focus();
    };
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
    const leaves = event.key === 'Tab' || event.key === 'Escape';
    if (next === undefined && !leaves) return;
    event.preventDefault();
    if (leaves) onClose();
    else items[next!]?.focus();
  }

  return (
    <div
      ref={element}
      class="menu"
      role="menu"
      tabIndex={-1}
      // One that closes by itself would do so when the button is released that asked for it.
      popover="manual"
      onKeyDown={moveFocus}
    >
      {entries().map((entry, index) =>
        entry === 'line' ? (
          <hr key={index} />
        ) : 'note' in entry ? (
          <p key={index} class="menu-note">
            {entry.note}
          </p>
        ) : (
          <button
            key={index}
            type="button"
            role={entry.checked === undefined ? 'menuitem' : 'menuitemradio'}
            aria-checked={entry.checked}
            disabled={entry.disabled}
            data-testid={entry.testId}
            onClick={() => {
              onClose();
              entry.run();
            }}
          >
            <span class="menu-mark">
              {entry.checked ? <Icon name="check" /> : entry.icon && <Icon name={entry.icon} />}
            </span>
            <span class="menu-label">
              {entry.label}
              {entry.hint && <span class="field-hint">{entry.hint}</span>}
            </span>
            {entry.aside && <span class="menu-aside">{entry.aside}</span>}
            {entry.keys && !entry.aside && <kbd>{entry.keys}</kbd>}
          </button>
        ),
      )}
    </div>
  );
}

function enabledItems(menu: HTMLElement) {
  return [...menu.querySelectorAll<HTMLElement>('button:not(:disabled)')];
}

/** Where people type, the web view has a menu of its own: it alone may paste. */
const isForMenu = ({ defaultPrevented, target }: Event) =>
  !defaultPrevented && !(target as Element).matches(':read-write');

/** For what the right button offers: `ask` is for `onContextMenu`, `menu` stands anywhere beside it. */
export function useContextMenu(entries: () => MenuEntries) {
  const place = useSignal<Place | undefined>(undefined);
  const close = () => (place.value = undefined);
  const askAt = (left: number, top: number) => {
    if (entries().length > 0) place.value = { left, top };
  };
  return {
    ask(event: MouseEvent) {
      if (!isForMenu(event)) return;
      event.preventDefault();
      askAt(event.clientX, event.clientY);
    },
    /** The same for `onKeyDown` of what is asked about as a whole. */
    askWithKey(event: KeyboardEvent & { currentTarget: HTMLElement }) {
      if (!isForMenu(event) || !asksForMenu(event)) return;
      event.preventDefault();
      const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
      askAt(left + width / 2, top + height / 2);
    },
    askAt,
    menu: place.value && <Menu entries={entries} place={place.value} onClose={close} />,
  };
}

/** A button that opens a menu below or beside itself. */
export function MenuButton({ entries, title, value, look, side, pressed, testId, children }: {
  entries: () => MenuEntries;
  title: string;
  /** What is chosen at present, where the button shows it. */
  value?: string;
  /** Among the large buttons of a rail it takes their look. */
  look?: 'rail';
  side?: 'below' | 'left';
  pressed?: boolean;
  testId?: string;
  children: ComponentChildren;
}) {
  const place = useSignal<Place | undefined>(undefined);
  const button = useRef<HTMLButtonElement>(null);
  const close = () => (place.value = undefined);

  function open() {
    const { left, top, bottom } = button.current!.getBoundingClientRect();
    place.value = side === 'left' ? { left: left - 9, top, endsThere: true } : { left, top: bottom + 4 };
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        class={look === 'rail' ? undefined : 'button plain menu-button'}
        title={title}
        aria-label={value === undefined ? title : `${title}: ${value}`}
        aria-haspopup="menu"
        aria-expanded={place.value !== undefined}
        aria-pressed={pressed}
        data-testid={testId}
        onClick={() => (place.value ? close() : open())}
      >
        {children}
      </button>
      {place.value && (
        <Menu entries={entries} place={place.value} opener={button.current!} onClose={close} />
      )}
    </>
  );
}
