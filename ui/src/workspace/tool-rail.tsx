import type { OpenDocument } from '../documents/open-document';
import { type Tool, type ToolGroup, toolGroups, toolsAt } from '../tools/tool';
import { Icon, type IconName } from '../widgets/icon';
import { type MenuEntry, MenuButton, withReasonsOnce } from '../widgets/menu';
import { keepFocusOnPages } from './keep-focus';
import { openToolPanel } from './places';
import { text } from './texts';
import { useTool, whyOff } from './use-tool';

const icons: Record<ToolGroup, IconName> = {
  edit: 'pencil',
  comment: 'comment',
  forms: 'form',
  sign: 'signature',
  protect: 'shield',
  convert: 'convert',
};

/** What people want to do, each with its tools in a menu; one alone is used at once. */
export function ToolRail({ document }: { document: OpenDocument }) {
  return (
    <nav class="rail in-column" aria-label={text().tools} onMouseDown={keepFocusOnPages}>
      {toolGroups.map((group) => (
        <GroupButton key={group} group={group} document={document} />
      ))}
    </nav>
  );
}

function GroupButton({ group, document }: { group: ToolGroup; document: OpenDocument }) {
  const tools = toolsAt(group);
  const [only] = tools;
  if (!only) return null;
  const isOpen = tools.some(({ name }) => name === openToolPanel.value);
  const content = (
    <>
      <Icon name={icons[group]} />
      <span>{text()[group]}</span>
    </>
  );
  if (tools.length > 1)
    return (
      <MenuButton
        title={text()[group]}
        look="rail"
        side="left"
        pressed={isOpen}
        testId={`tools-${group}`}
        entries={() => withReasonsOnce(tools.map((tool) => toolEntry(tool, document)))}
      >
        {content}
      </MenuButton>
    );
  const reason = whyOff(only, document);
  return (
    <button
      type="button"
      title={reason ?? only.title()}
      aria-pressed={'open' in only ? undefined : isOpen}
      aria-disabled={reason !== undefined}
      data-testid={`tool-${only.name}`}
      onClick={() => useTool(only)}
    >
      {content}
    </button>
  );
}

export function toolEntry(tool: Tool, document: OpenDocument | undefined): MenuEntry {
  const reason = whyOff(tool, document);
  return {
    label: tool.title(),
    icon: tool.icon,
    keys: tool.keys?.[0],
    checked: tool.name === openToolPanel.value || undefined,
    disabled: reason !== undefined,
    hint: reason,
    testId: `tool-${tool.name}`,
    run: () => useTool(tool),
  };
}
