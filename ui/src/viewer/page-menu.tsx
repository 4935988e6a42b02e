import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { isEnabled, perform } from '../actions/action';
import { asksForMenu } from '../actions/keys';
import { pageActions } from '../tools/tool';
import { Menu, type MenuEntries } from '../widgets/menu';
import type { PageCommands } from './layers';
import { pageCommand } from './page-tool';
import { text } from './texts';

const commands = [
  { name: 'cut', keys: 'Ctrl+X' },
  { name: 'copy', keys: 'Ctrl+C' },
  { name: 'paste', keys: 'Ctrl+V' },
  { name: 'duplicate', keys: 'Ctrl+D' },
  { name: 'delete', keys: 'Delete' },
  { name: 'selectAll', keys: 'Ctrl+A' },
] satisfies { name: keyof PageCommands; keys: string }[];

const actionEntries = () =>
  pageActions().filter(isEnabled).map((action) => ({
    label: action.label(),
    keys: action.keys?.[0],
    testId: `page-${action.name}`,
    run: () => void perform(action),
  }));

/** Where people type, the web view has a menu of its own: it alone may paste. */
const isForPage = ({ defaultPrevented, target }: Event) =>
  !defaultPrevented && !(target as Element).matches(':read-write');

/** What keys do on the page, offered by the right button or the menu key. */
export function PageMenu({ scroller }: { scroller: () => HTMLElement }) {
  const place = useSignal<{ left: number; top: number } | undefined>(undefined);
  useEffect(() => {
    const asked = (event: MouseEvent) => {
      if (!isForPage(event)) return;
      event.preventDefault();
      place.value = { left: event.clientX, top: event.clientY };
    };
    const pages = scroller();
    const pressed = (event: KeyboardEvent) => {
      if (!isForPage(event) || !asksForMenu(event)) return;
      event.preventDefault();
      const { left, top, width, height } = pages.getBoundingClientRect();
      place.value = { left: left + width / 2, top: top + height / 2 };
    };
    pages.addEventListener('keydown', pressed);
    pages.addEventListener('contextmenu', asked);
    return () => {
      pages.removeEventListener('keydown', pressed);
      pages.removeEventListener('contextmenu', asked);
    };
  }, []);
  if (!place.value) return null;
  const ofTools = actionEntries();
  const common = commands.flatMap(({ name, keys }) => {
    const run = pageCommand(name);
    return run ? { label: text()[name], keys, testId: `page-${name}`, run: () => void perform({ run }) } : [];
  });
  const hasBoth = ofTools.length > 0 && common.length > 0;
  const entries: MenuEntries = [...ofTools, ...(hasBoth ? ['line' as const] : []), ...common];
  if (entries.length === 0) return null;
  return <Menu entries={entries} place={place.value} onClose={() => (place.value = undefined)} />;
}
