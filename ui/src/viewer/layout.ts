import type { Size } from '../bridge/boxes';
import type { ZoomMode } from '../documents/open-document';

export interface Box extends Size {
  left: number;
  top: number;
}

/** CSS pixels for one point at 100 %. */
export const pixelsPerPoint = 96 / 72;

const smallestZoom = 0.1;
/** The engine draws at most 8 pixels for a point: a page stays sharp up to here. */
const largestZoom = 6;
const zoomSteps = [0.1, 0.25, 0.33, 0.5, 0.67, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5, 6];

/** Browsers lose elements that stand farther down than some 33 million pixels. */
const tallest = 30_000_000;

export const margin = 16;
const gap = 14;

/** Places pages below each other, each on whole pixels of the screen so that pictures stay sharp. */
export class PageLayout {
  readonly boxes: Box[] = [];
  readonly width: number;
  readonly height: number;
  /** Than the view; what stands out by less than a pixel comes of rounding. */
  readonly isWide: boolean;

  constructor(pages: readonly Size[], zoom: number, pixelRatio: number, viewportWidth: number) {
    const whole = (pixels: number) => Math.round(pixels * pixelRatio) / pixelRatio;
    const toScreen = (points: number) => Math.max(whole(points * zoom * pixelsPerPoint), 1 / pixelRatio);
    const widest = pages.reduce((most, page) => Math.max(most, toScreen(page.width)), 0);
    this.isWide = widest + 2 * margin >= viewportWidth + 1;
    this.width = this.isWide ? widest + 2 * margin : viewportWidth;
    let top = whole(margin);
    for (const page of pages) {
      const width = toScreen(page.width);
      const height = toScreen(page.height);
      this.boxes.push({ left: whole((this.width - width) / 2), top, width, height });
      top += height + whole(gap);
    }
    this.height = top - whole(gap) + margin;
  }

  /** The page at this height; in a gap, the page after it. */
  pageAt(y: number) {
    let low = 0;
    let high = this.boxes.length - 1;
    while (low < high) {
      const middle = (low + high) >> 1;
      const box = this.boxes[middle]!;
      if (box.top + box.height > y) high = middle;
      else low = middle + 1;
    }
    return low;
  }

  /** The pages in this part of the surface; `share` is of the page or the part, whichever is smaller. */
  *inView({ top, height }: Box) {
    for (let index = this.pageAt(top); index < this.boxes.length; index++) {
      const box = this.boxes[index]!;
      const seen = Math.min(box.top + box.height, top + height) - Math.max(box.top, top);
      if (seen <= 0) return;
      yield { index, share: seen / Math.min(box.height, height) };
    }
  }

  /**
   * What of a page is there, with as much around it as asked for in sizes of the view. In pixels of the
   * screen from its top left corner.
   */
  partInView(index: number, view: Box, around: number, pixelRatio: number): Box {
    const box = this.boxes[index]!;
    const stretch = (from: number, screen: number, start: number, length: number) => {
      const first = Math.max(from - around * screen - start, 0);
      const last = Math.min(from + (1 + around) * screen - start, length);
      const pixel = Math.floor(first * pixelRatio);
      return [pixel, Math.max(Math.ceil(last * pixelRatio) - pixel, 1)] as const;
    };
    const [left, width] = stretch(view.left, view.width, box.left, box.width);
    const [top, height] = stretch(view.top, view.height, box.top, box.height);
    return { left, top, width, height };
  }
}

export function zoomFor(mode: ZoomMode, page: Size, viewport: Size) {
  if (typeof mode === 'number') return mode;
  const width = (viewport.width - 2 * margin) / (page.width * pixelsPerPoint);
  const height = (viewport.height - 2 * margin) / (page.height * pixelsPerPoint);
  const zoom = { fit: Math.min(width, 1.3), width, page: Math.min(width, height) }[mode];
  return clampZoom(zoom);
}

export function clampZoom(zoom: number) {
  return Math.min(Math.max(zoom, smallestZoom), largestZoom);
}

/** The largest zoom at which all pages still fit into one scrolled element. */
export function largestZoomFor(pages: readonly Size[]) {
  const height = pages.reduce((sum, page) => sum + page.height * pixelsPerPoint, 0);
  return Math.min(largestZoom, (tallest - pages.length * gap) / height);
}

export function nextZoom(zoom: number, direction: 1 | -1) {
  const steps = direction > 0 ? zoomSteps : [...zoomSteps].reverse();
  // Fitted zooms lie between the steps; a change that can hardly be seen is no step.
  return steps.find((step) => (step - zoom) * direction > zoom * 0.04) ?? steps.at(-1)!;
}
