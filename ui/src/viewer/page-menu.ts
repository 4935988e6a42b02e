import { isEnabled, perform } from '../actions/action';
import { pageActions } from '../tools/tool';
import type { MenuEntries } from '../widgets/menu';
import type { PageCommands } from './layers';
import { pageCommand } from './page-tool';
import { text } from './texts';

export const commands = [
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

/** What keys do on the page, for the right button and the menu key. */
export function pageMenu(): MenuEntries {
  const ofTools = actionEntries();
  const common = commands.flatMap(({ name, keys }) => {
    const run = pageCommand(name);
    return run ? { label: text()[name], keys, testId: `page-${name}`, run: () => void perform({ run }) } : [];
  });
  const hasBoth = ofTools.length > 0 && common.length > 0;
  return [...ofTools, ...(hasBoth ? ['line' as const] : []), ...common];
}
