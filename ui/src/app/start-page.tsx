import { useEffect, useRef } from 'preact/hooks';
import { fileName, folderOf } from '../documents/file-names';
import { forgetFile, recentFiles } from '../documents/recent-files';
import { tools } from '../tools/tool';
import { Button } from '../widgets/button';
import { Icon } from '../widgets/icon';
import { useTool } from '../workspace/use-tool';
import { performNamed } from './actions';
import { openFiles } from '../files/opening';
import { text } from './texts';

export function StartPage() {
  const page = useRef<HTMLElement>(null);
  // The tabs stand before it, but the first Tab is to lead to what people come here for.
  useEffect(() => page.current!.focus(), []);
  return (
    <main ref={page} class="start-page" tabIndex={-1} data-testid="start-page">
      <div class="start-content">
        <section class="start-open in-column">
          <picture>
            <source srcset="/orvan_logo_white.png" media="(prefers-color-scheme: dark)" />
            <img class="logo" src="/orvan_logo_black.png" alt="OrvanPDF" />
          </picture>
          <h1>{text().welcome}</h1>
          <p class="quiet">{text().welcomeHint}</p>
          <Button kind="primary" icon="folder" testId="start-open" onClick={() => void performNamed('open')}>
            {text().openFile}
          </Button>
        </section>
        <StartTools />
        <RecentFiles />
      </div>
      <div class="start-corner">
        <Button
          icon="settings"
          title={text().preferencesTitle}
          testId="preferences"
          onClick={() => void performNamed('preferences')}
        />
      </div>
    </main>
  );
}

function StartTools() {
  const usable = tools().filter((tool) => 'open' in tool && tool.worksWithoutDocument);
  return (
    <section class="start-tools" aria-label={text().tools}>
      {usable.map((tool) => (
        <button
          key={tool.name}
          type="button"
          data-testid={`start-${tool.name}`}
          onClick={() => useTool(tool)}
        >
          <Icon name={tool.icon} />
          {tool.title()}
        </button>
      ))}
    </section>
  );
}

function RecentFiles() {
  return (
    <section class="recent">
      <h2>{text().recent}</h2>
      {recentFiles.value.length === 0 && <p class="quiet">{text().noRecent}</p>}
      <ul>
        {recentFiles.value.map(({ path }) => (
          <li key={path}>
            <button
              type="button"
              title={path}
              data-testid="recent-file"
              onClick={() => openFiles([path])}
            >
              <Icon name="document" />
              <span class="recent-name one-line">{fileName(path)}</span>
              <span class="quiet one-line">{folderOf(path)}</span>
            </button>
            <Button icon="close" title={text().removeRecent} onClick={() => forgetFile(path)} />
          </li>
        ))}
      </ul>
    </section>
  );
}
