import { type Signal, effect } from '@preact/signals';
import type { OpenDocument } from '../../documents/open-document';
import { areaBetween } from '../../viewer/area';
import { AreaFrame } from '../../viewer/area-frame';
import { followOnPages } from '../../viewer/dragging';
import { type PageView, addPageLayer } from '../../viewer/layers';
import { startPageTool } from '../../viewer/page-tool';
import { type Rect, putAt } from '../../viewer/places';
import { currentViewer } from '../../viewer/viewer-view';
import { text } from './texts';

const smallest = { width: 0.02, height: 0.02 };

/** Shows the area on the page being read; a press beside it draws another one. */
export function showCropFrame(document: OpenDocument, area: Signal<Rect>, ended: () => void) {
  const removeLayer = addPageLayer({
    kind: 'tool',
    show: (view) =>
      effect(() => {
        if (view.document !== document || view.index.value !== document.currentPage.value) return;
        return showOn(view, area);
      }),
  });
  const stopTool = startPageTool({
    cursor: 'var(--cursor-crosshair)',
    press(start, event) {
      if (start.page.id !== document.pages.peek()[document.currentPage.peek()]?.id) return;
      const before = area.peek();
      followOnPages(
        currentViewer.peek()!,
        event,
        {
          move: (point) => (area.value = areaBetween(start, point, smallest)),
          end: (isReleased) => isReleased || (area.value = before),
        },
        start.page,
      );
    },
    ended,
  });
  return () => {
    removeLayer();
    stopTool();
  };
}

function showOn(view: PageView, area: Signal<Rect>) {
  const shade = window.document.createElement('div');
  shade.className = 'crop-shade';
  const frame = new AreaFrame(view, area.peek(), {
    label: text().frame,
    changed: (changed) => (area.value = changed),
  });
  const follow = effect(() => {
    frame.area = area.value;
    putAt(shade, area.value);
  });
  view.element.append(shade);
  view.above.append(frame.element);
  return () => {
    follow();
    shade.remove();
    frame.element.remove();
  };
}
