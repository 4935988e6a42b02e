import { useEffect } from 'preact/hooks';
import { activeDocument, documents } from '../documents/documents';
import { PagesPanel } from '../pages/pages-panel';
import { ToolPanel, ToolRail } from '../tools/tool-rail';
import { ViewerView } from '../viewer/viewer-view';
import { Dialogs } from '../widgets/dialog';
import { Notices } from '../widgets/notices';
import { DropHint } from './drop-hint';
import { openings } from '../files/opening';
import { isPagesPanelLarge, isPagesPanelOpen } from './panels';
import { StartPage } from './start-page';
import { Tabs } from './tabs';
import { Toolbar } from './toolbar';

export function App() {
  const document = activeDocument.value;
  const title = document ? `${document.name} – OrvanPDF` : 'OrvanPDF';
  useEffect(() => void window.orvan.shell.setTitle(title), [title]);

  const isFirstOpening = documents.value.length === 0 && openings.value.length > 0;
  const isLarge = isPagesPanelLarge.value && isPagesPanelOpen.value;
  return (
    <>
      <Tabs />
      {document ? (
        <>
          <Toolbar document={document} />
          <main class="workspace">
            {isPagesPanelOpen.value && <PagesPanel document={document} />}
            {!isLarge && <ViewerView document={document} />}
            <ToolPanel document={document} />
            <ToolRail document={document} />
          </main>
        </>
      ) : isFirstOpening ? (
        <main class="first-opening" />
      ) : (
        <StartPage />
      )}
      <DropHint />
      <Notices />
      <Dialogs />
    </>
  );
}
