import { useSignal } from '@preact/signals';
import type { ComponentType } from 'preact';
import { useEffect } from 'preact/hooks';
import { isPagesPanelLarge, openToolPanel } from '../app/panels';
import { text } from '../app/texts';
import type { OpenDocument } from '../documents/open-document';
import { Button } from '../widgets/button';
import { Icon } from '../widgets/icon';
import { notifyFailure } from '../widgets/notices';
import { type PanelTool, type Tool, tools } from './tool';
import './tools.css';

export function useTool(tool: Tool, document: OpenDocument | undefined) {
  if ('open' in tool) return void tool.open(document).catch(notifyFailure);
  // Panels work on what the viewer shows.
  isPagesPanelLarge.value = false;
  openToolPanel.value = openToolPanel.value === tool.name ? undefined : tool.name;
}

export function ToolRail({ document }: { document: OpenDocument }) {
  return (
    <nav class="tool-rail" aria-label={text().tools}>
      {tools.map((tool) => (
        <button
          key={tool.name}
          type="button"
          aria-pressed={'open' in tool ? undefined : openToolPanel.value === tool.name}
          data-testid={`tool-${tool.name}`}
          onClick={() => useTool(tool, document)}
        >
          <Icon name={tool.icon} />
          {tool.title()}
        </button>
      ))}
    </nav>
  );
}

export function ToolPanel({ document }: { document: OpenDocument }) {
  const tool = tools.find(({ name }) => name === openToolPanel.value);
  if (!tool || 'open' in tool) return null;
  return <LoadedPanel key={tool.name} tool={tool} document={document} />;
}

function LoadedPanel({ tool, document }: { tool: PanelTool; document: OpenDocument }) {
  const panel = useSignal<{ Content: ComponentType<{ document: OpenDocument }> } | undefined>(
    undefined,
  );
  useEffect(() => {
    tool.loadPanel().then((Content) => (panel.value = { Content }), notifyFailure);
  }, [tool]);
  const Content = panel.value?.Content;
  return (
    <aside class="tool-panel" aria-label={tool.title()}>
      <header>
        <h2>{tool.title()}</h2>
        <Button
          icon="close"
          title={text().close}
          onClick={() => (openToolPanel.value = undefined)}
        />
      </header>
      <div class="tool-panel-body">{Content && <Content key={document.id} document={document} />}</div>
    </aside>
  );
}
