import { type Action, isEnabled, perform } from '../actions/action';
import { activeDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { formatNumber } from '../language/language';
import { type Tool, tools, toolsAt } from '../tools/tool';
import { currentViewer } from '../viewer/viewer-view';
import { Button } from '../widgets/button';
import { Icon } from '../widgets/icon';
import { type MenuEntries, MenuButton } from '../widgets/menu';
import { canUse, useTool } from '../workspace/use-tool';
import { inUseOnPage, keepFocusOn, keepFocusOnPages } from '../workspace/keep-focus';
import { toolEntry } from '../workspace/tool-rail';
import { type ActionName, frameActions, menuEntry } from './actions';
import { PageField } from './page-field';
import { text } from './texts';

export function Toolbar({ document }: { document: OpenDocument }) {
  return (
    <div
      class="toolbar in-row"
      role="toolbar"
      aria-label={text().tools}
      onMouseDown={keepFocusOnPages}
    >
      <div class="toolbar-side in-row">
        <ActionButton name="open" />
        <ActionButton name="save" />
        {tools().filter((tool) => tool.isInToolbar).map((tool) => (
          <ToolButton key={tool.name} tool={tool} />
        ))}
        <span class="divider" />
        <span style="display: contents" onMouseDown={keepFocusOn(inUseOnPage)}>
          <ActionButton name="undo" />
          <ActionButton name="redo" />
        </span>
        {document.isBusy.value && <progress class="busy" aria-label={text().working} />}
      </div>
      <PageField document={document} />
      <span class="divider" />
      <ZoomField />
      <div class="toolbar-side end in-row">
        <MenuButton title={text().menu} testId="menu" entries={mainMenu}>
          <Icon name="more" />
        </MenuButton>
      </div>
    </div>
  );
}

/** The tooltip also tells the key. */
function titleOf(label: string, keys: string[] | undefined) {
  return label.replace('…', '') + (keys ? ` (${keys[0]})` : '');
}

function ToolButton({ tool }: { tool: Tool }) {
  return (
    <Button
      icon={tool.icon}
      title={titleOf(tool.title(), tool.keys)}
      disabled={!canUse(tool)}
      testId={`toolbar-${tool.name}`}
      onClick={() => useTool(tool)}
    />
  );
}

function ActionButton({ name, pressed }: { name: ActionName; pressed?: boolean }) {
  const action: Action = frameActions[name];
  const press = () => {
    const key = action.keys?.[0]?.at(-1)?.toLowerCase();
    const inUse = key && inUseOnPage();
    if (!inUse) return void perform(action);
    // Where people type, the key may mean letters.
    inUse.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true }));
  };
  return (
    <Button
      icon={action.icon}
      title={titleOf(action.label(), action.keys)}
      disabled={!isEnabled(action)}
      pressed={pressed}
      testId={name}
      onClick={press}
    />
  );
}

function mainMenu(): MenuEntries {
  const jobs = toolsAt('menu');
  const isForDocument = (tool: Tool) => !('open' in tool && tool.worksWithoutDocument);
  const entries = (some: Tool[]) => some.map((tool) => toolEntry(tool, activeDocument.value));
  return [
    menuEntry('open'),
    ...entries(jobs.filter((tool) => !isForDocument(tool))),
    'line',
    menuEntry('save'),
    menuEntry('save-as'),
    ...entries(jobs.filter(isForDocument)),
    menuEntry('close'),
    'line',
    menuEntry('fullscreen'),
    menuEntry('preferences'),
    'line',
    menuEntry('quit'),
  ];
}

const zoomChoices = [0.5, 0.75, 1, 1.25, 1.5, 2, 3, 4];

function ZoomField() {
  const viewer = currentViewer.value;
  const percent = (factor: number) => `${formatNumber(factor * 100)}${text().percent}`;
  const zoom = viewer && percent(viewer.zoom.value);
  const mode = viewer?.mode.value;
  const entries = (): MenuEntries => [
    menuEntry('fit-width', mode === 'width'),
    menuEntry('fit-page', mode === 'page'),
    'line',
    ...zoomChoices.map((choice) => ({
      label: percent(choice),
      checked: mode === choice,
      run: () => viewer?.setMode(choice),
    })),
  ];
  return (
    <div class="zoom-field in-row">
      <ActionButton name="zoom-out" />
      <MenuButton title={text().zoomTo} value={zoom} testId="zoom" entries={entries}>
        <span class="zoom-value">{zoom ?? '–'}</span>
        <Icon name="chevronDown" />
      </MenuButton>
      <ActionButton name="zoom-in" />
      <ActionButton name="fit-width" pressed={mode === 'width'} />
      <ActionButton name="fit-page" pressed={mode === 'page'} />
    </div>
  );
}
