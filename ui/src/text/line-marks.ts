import { svgElement } from '../viewer/layers';
import type { Rect } from '../viewer/places';

/** The place on a page is written in thousandths; more digits would only take time. */
const steps = 1000;
const step = (fraction: number) => Math.round(fraction * steps * 100) / 100;

/**
 * Marks lines of text on a page. One shape for them all: it stays light with thousands of places, and
 * where lines touch there is no darker stripe.
 */
export class LineMarks {
  readonly element;
  #shape = svgElement('path', {});

  constructor(kind: string) {
    const viewBox = `0 0 ${steps} ${steps}`;
    const look = { class: `line-marks ${kind}`, viewBox, preserveAspectRatio: 'none' };
    this.element = svgElement('svg', { ...look, 'aria-hidden': 'true' });
    this.element.append(this.#shape);
    this.show([]);
  }

  show(rects: readonly Rect[]) {
    const outlines = rects.map(({ x, y, width, height }) => {
      // Letters touch the edge of their box: the mark stands out a little.
      const edge = Math.min(width, height) * 0.1;
      const across = step(width + 2 * edge);
      return `M${step(x - edge)} ${step(y - edge)}h${across}v${step(height + 2 * edge)}h${-across}z`;
    });
    this.#shape.setAttribute('d', outlines.join(''));
    // Even without a shape, it would have to be blended with the page in every frame.
    this.element.style.display = rects.length > 0 ? '' : 'none';
  }
}
