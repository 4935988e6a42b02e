import { useEffect, useRef } from 'preact/hooks';
import type { OpenDocument } from '../documents/open-document';
import { tools } from '../tools/tool';
import { Button } from '../widgets/button';
import { focusPages } from './keep-focus';
import { LoadedPart } from './loaded-part';
import { openToolPanel } from './places';
import { text } from './texts';

export function ToolPanel({ document }: { document: OpenDocument }) {
  const tool = tools().find(({ name }) => name === openToolPanel.value);
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    const { activeElement, body } = window.document;
    // It went with the panel.
    if (!tool && activeElement === body) focusPages();
    // Opened with the keys, which then go on inside. A click leaves them to the pages.
    if (activeElement?.matches('button:focus-visible')) panel.current?.focus();
  }, [tool]);
  if (!tool || 'open' in tool) return null;
  return (
    <aside ref={panel} class="tool-panel" tabIndex={-1} aria-label={tool.title()}>
      <header>
        <h2>{tool.title()}</h2>
        <Button
          icon="close"
          title={text().close}
          testId="close-tool"
          onClick={() => (openToolPanel.value = undefined)}
        />
      </header>
      <div class="tool-panel-body in-column">
        <LoadedPart key={tool.name} load={tool.loadPanel} document={document} />
      </div>
    </aside>
  );
}
