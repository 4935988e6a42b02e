import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { activeDocument, documents, showDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { Button } from '../widgets/button';
import { Icon } from '../widgets/icon';
import { MenuButton } from '../widgets/menu';
import { performNamed } from './actions';
import { openings, shownName } from '../files/opening';
import { closeDocument } from '../files/closing';
import { keepFocusOnPages } from '../workspace/keep-focus';
import { text } from './texts';

export function Tabs() {
  const isStartPage = activeDocument.value === undefined;
  const strip = useRef<HTMLDivElement>(null);
  const isTooLong = useSignal(false);
  const measure = () => {
    const { scrollWidth, clientWidth } = strip.current!;
    isTooLong.value = scrollWidth > clientWidth;
  };
  useLayoutEffect(measure);
  useEffect(() => {
    const observer = new ResizeObserver(measure);
    observer.observe(strip.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <div class="tabs" onMouseDown={keepFocusOnPages}>
      <button
        type="button"
        class="tab home in-row"
        title={text().startPage}
        aria-label={text().startPage}
        aria-current={isStartPage ? 'page' : undefined}
        data-testid="home-tab"
        onClick={() => showDocument(undefined)}
      >
        <img src="/orvanpdf.svg" alt="" width={20} height={20} />
      </button>
      <div ref={strip} class="document-tabs" onWheel={scrollSideways}>
        {documents.value.length > 0 && (
          <div class="tab-list" role="tablist" aria-label={text().tabs}>
            {documents.value.map((document) => (
              <Tab key={document.id} document={document} />
            ))}
          </div>
        )}
        {openings.value.map((opening) => (
          <div
            key={opening.number}
            class="tab opening in-row"
            role="status"
            title={opening.newName === undefined ? opening.path : shownName(opening)}
          >
            <progress aria-label={text().opening(shownName(opening))} />
            <span class="tab-name one-line">{shownName(opening)}</span>
            <Button icon="close" title={text().cancel} onClick={opening.cancel} />
          </div>
        ))}
      </div>
      {isTooLong.value && (
        <MenuButton title={text().allTabs} entries={allTabs}>
          <Icon name="chevronDown" />
        </MenuButton>
      )}
      <Button icon="add" title={`${text().open} (Ctrl+O)`} onClick={() => void performNamed('open')} />
    </div>
  );
}

/** Those that are out of sight, too. */
const allTabs = () =>
  documents.value.map((document) => ({
    label: document.name,
    checked: document === activeDocument.value,
    run: () => showDocument(document),
  }));

/** A plain wheel leads along the tabs that do not fit. */
function scrollSideways(event: WheelEvent & { currentTarget: HTMLElement }) {
  event.currentTarget.scrollLeft += event.deltaX || event.deltaY;
}

function Tab({ document }: { document: OpenDocument }) {
  const element = useRef<HTMLDivElement>(null);
  const isActive = document === activeDocument.value;
  useEffect(() => {
    if (isActive) element.current!.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    // Tabs that come and go move this one.
  }, [isActive, documents.value, openings.value]);
  const isUnsaved = document.isUnsaved.value;
  return (
    <div
      ref={element}
      class={`tab in-row ${isActive ? 'active' : ''}`}
      role="presentation"
      title={document.newName.value === undefined ? document.path.value : document.name}
      onAuxClick={(event) => event.button === 1 && void closeDocument(document)}
    >
      <button
        type="button"
        role="tab"
        class="tab-name one-line"
        aria-label={isUnsaved ? `${document.name}, ${text().unsaved}` : undefined}
        aria-selected={isActive}
        data-testid="tab"
        onClick={() => showDocument(document)}
      >
        {document.name}
      </button>
      {isUnsaved && (
        <span
          class="tab-unsaved"
          aria-hidden="true"
          title={text().unsaved}
          data-testid="tab-unsaved"
        />
      )}
      {/* A list of tabs holds nothing else for screen readers; the key and the menu close it, too. */}
      <span aria-hidden="true">
        <Button
          icon="close"
          title={`${text().close} (Ctrl+W)`}
          testId="tab-close"
          tabIndex={-1}
          onClick={() => void closeDocument(document)}
        />
      </span>
    </div>
  );
}
