import { useEffect } from 'preact/hooks';
import { activeDocument, documents } from '../documents/documents';
import { dropTarget, filesOver } from '../files/dropping';
import { Dialogs } from '../widgets/dialog';
import { Icon } from '../widgets/icon';
import { Notices } from '../widgets/notices';
import { DocumentView } from '../workspace/document-view';
import { FailureLines } from '../workspace/failure-lines';
import { LeftSide } from '../workspace/left-side';
import { isPagesPanelLarge, openTab } from '../workspace/places';
import { ToolPanel } from '../workspace/tool-panel';
import { ToolRail } from '../workspace/tool-rail';
import { openings } from '../files/opening';
import { StartPage } from './start-page';
import { Tabs } from './tabs';
import { text } from './texts';
import { Toolbar } from './toolbar';

export function App() {
  const document = activeDocument.value;
  const title = document ? `${document.name} – OrvanPDF` : 'OrvanPDF';
  useEffect(() => void window.orvan.shell.setTitle(title), [title]);

  const isFirstOpening = documents.value.length === 0 && openings.value.length > 0;
  const isReading = document && !(isPagesPanelLarge.value && openTab.value === 'pages');
  return (
    <>
      <Tabs />
      {document && <Toolbar document={document} />}
      <FailureLines />
      {document ? (
        <main class="workspace">
          <LeftSide document={document} />
          {isReading && <DocumentView document={document} />}
          <ToolPanel document={document} />
          <ToolRail document={document} />
        </main>
      ) : isFirstOpening ? (
        <main class="first-opening" />
      ) : (
        <StartPage />
      )}
      <DropHint />
      {!isReading && <Notices />}
      <Dialogs />
    </>
  );
}

function DropHint() {
  // What else takes files shows itself where they would go.
  if (!filesOver.value || dropTarget.value) return null;
  return (
    <div class="drop-hint" data-testid="drop-hint">
      <p>
        <Icon name="folder" />
        {text().dropToOpen}
      </p>
    </div>
  );
}
