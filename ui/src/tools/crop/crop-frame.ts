import { type Signal, effect } from '@preact/signals';
import type { OpenDocument } from '../../documents/open-document';
import { areaBetween } from '../../viewer/area';
import { showArea } from '../../viewer/area-frame';
import { followOnPages } from '../../viewer/dragging';
import type { PageLayer } from '../../viewer/layers';
import { startPageTool } from '../../viewer/page-tool';
import { type Rect, elementAt, putAt } from '../../viewer/places';
import { currentViewer } from '../../viewer/viewer-view';
import { text } from './texts';

const smallest = { width: 0.02, height: 0.02 };

/** Shows the area on the page being read; a press beside it draws another one. */
export function showCropFrame(document: OpenDocument, area: Signal<Rect>, ended: () => void) {
  const present = () => document.pages.value[document.currentPage.value];
  const layer: PageLayer = {
    kind: 'tool',
    show(view) {
      if (view.document !== document) return undefined;
      const shade = elementAt(area.peek(), 'crop-shade');
      const stopShade = effect(() => {
        if (present()?.id !== view.page.value.id) return shade.remove();
        putAt(shade, area.value);
        view.element.append(shade);
      });
      const shown = () => {
        const page = present();
        return page && { page, rect: area.value };
      };
      const changed = (rect: Rect) => (area.value = rect);
      return [stopShade, showArea(view, shown, { label: text().frame, changed })];
    },
  };
  return startPageTool({
    cursor: 'var(--cursor-crosshair)',
    layer,
    press(start, event) {
      if (start.page.id !== present()?.id) return;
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
}
