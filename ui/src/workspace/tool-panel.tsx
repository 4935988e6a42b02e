import type { OpenDocument } from '../documents/open-document';
import { tools } from '../tools/tool';
import { Button } from '../widgets/button';
import { LoadedPart } from './loaded-part';
import { openToolPanel } from './places';
import { text } from './texts';

export function ToolPanel({ document }: { document: OpenDocument }) {
  const tool = tools().find(({ name }) => name === openToolPanel.value);
  if (!tool || 'open' in tool) return null;
  return (
    <aside class="tool-panel" aria-label={tool.title()}>
      <header>
        <h2>{tool.title()}</h2>
        <Button
          icon="close"
          title={text().close}
          testId="close-tool"
          onClick={() => (openToolPanel.value = undefined)}
        />
      </header>
      <div class="tool-panel-body">
        <LoadedPart key={tool.name} load={tool.loadPanel} document={document} />
      </div>
    </aside>
  );
}
