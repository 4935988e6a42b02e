import { signal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument, Page } from '../documents/open-document';
import { useContextMenu } from '../widgets/menu';
import { tellPlaceAgain } from './screen-reader';
import { pageMenu } from './page-menu';
import { watchPointer } from './page-pointer';
import type { Rect } from './places';
import { PictureLoader } from './picture-loader';
import { Previews } from './previews';
import { ShownLayers } from './shown-layers';
import { watchTab } from './tab-stops';
import { text } from './texts';
import { Viewer } from './viewer';
import './viewer.css';

/** The viewer on the screen, for actions and tools. */
export const currentViewer = signal<Viewer | undefined>(undefined);

/** One engine draws for all documents. A few at a time keep it and the picture coding busy. */
export const pictureLoader = new PictureLoader(3);

export const previewsOf = ofDocument((document) => new Previews(document, pictureLoader));

/** Also while the pages take the place of the viewer: it will open there. */
export function goToPage(document: OpenDocument, index: number) {
  if (currentViewer.value) return currentViewer.value.goToPage(index);
  const page = Math.min(Math.max(index, 0), document.pages.value.length - 1);
  document.place = { ...document.place, page, x: 0, y: 0 };
  document.currentPage.value = page;
}

/** Scrolls to a part of a page. */
export function showPlace(document: OpenDocument, { page, rect }: { page: Page; rect: Rect }) {
  currentViewer.peek()?.reveal(document.indexOf(page), rect);
}

export function ViewerView({ document }: { document: OpenDocument }) {
  const scroller = useRef<HTMLDivElement>(null);
  const contextMenu = useContextMenu(pageMenu);
  const former = useRef<{ tab: number; top: number } | undefined>(undefined);
  useLayoutEffect(() => {
    // In a signed file that takes over the tab, people go on reading where they were.
    const isSameTab = former.current?.tab === document.order;
    const viewer = new Viewer(
      scroller.current!,
      document,
      pictureLoader,
      previewsOf(document),
      (shown) => new ShownLayers(shown, document),
      isSameTab ? former.current!.top : undefined,
    );
    const stopWatching = [...watchPointer(viewer), ...watchTab(viewer, document)];
    currentViewer.value = viewer;
    // Screen readers take a tab that was chosen for what has the focus.
    const telling = setTimeout(() => void tellPlaceAgain(scroller.current!), 500);
    viewer.focus();
    return () => {
      clearTimeout(telling);
      currentViewer.value = undefined;
      former.current = { tab: document.order, top: viewer.screenTop };
      for (const stop of stopWatching) stop();
      viewer.close();
    };
  }, [document]);
  return (
    <>
      <div
        ref={scroller}
        class="viewer"
        tabIndex={0}
        role="region"
        aria-label={text().document}
        data-testid="viewer"
        onContextMenu={contextMenu.ask}
        onKeyDown={contextMenu.askWithKey}
      />
      {contextMenu.menu}
    </>
  );
}
