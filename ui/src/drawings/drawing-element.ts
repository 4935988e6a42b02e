import type { Page } from '../documents/open-document';
import { svgElement } from '../viewer/layers';
import { putAt } from '../viewer/places';
import { newCanvas, newElement } from '../widgets/element';
import { notifyFailure } from '../widgets/notices';
import { type Drawing, type Picture, placesOf, pointsOnPage } from './drawings';
import { nameOf } from './looks';
import { styleText } from './text-lines';

/** In points: thin lines are taken hold of beside them too. */
const grip = 9;

/** Files are drawn with no thinner lines either. */
const lineWidth = ({ strokeWidth }: Drawing) => Math.max(strokeWidth, 1);

const css = ({ r, g, b }: Drawing['color']) => `rgb(${r} ${g} ${b})`;

/** As an outline in points, from the top left of the drawing's box. */
function outlineOf(drawing: Drawing, width: number, height: number) {
  const half = lineWidth(drawing) / 2;
  // Lines lie inside of the box.
  const inner = (length: number) => Math.max(length - 2 * half, 0);
  switch (drawing.kind) {
    case 'rectangle':
      return `M${half} ${half}h${inner(width)}v${inner(height)}h${-inner(width)}z`;
    case 'ellipse': {
      const [rx, ry] = [inner(width) / 2, inner(height) / 2];
      const arc = `a${rx} ${ry} 0 1 0 `;
      return `M${half} ${height / 2}${arc}${2 * rx} 0${arc}${-2 * rx} 0z`;
    }
    case 'highlight':
      return placesOf({ ...drawing, box: { x: 0, y: 0, width, height } })
        .map((line) => `M${line.x} ${line.y}h${line.width}v${line.height}h${-line.width}z`)
        .join('');
    default: {
      const places = pointsOnPage({ ...drawing, box: { x: 0, y: 0, width, height } });
      return `M${places.map((place) => place.toFixed(2)).join(' ')}`;
    }
  }
}

function shape(drawing: Drawing, { width, height }: Page, pad: number) {
  const { box, kind, color, opacity } = drawing;
  const [across, down] = [box.width * width, box.height * height];
  const d = outlineOf(drawing, across, down);
  const svg = svgElement('svg', {
    viewBox: `${-pad} ${-pad} ${across + 2 * pad} ${down + 2 * pad}`,
    preserveAspectRatio: 'none',
  });
  if (kind === 'highlight') {
    svg.append(svgElement('path', { d, fill: css(color), 'fill-opacity': opacity, class: 'drawn-area' }));
  } else {
    const line = { d, stroke: css(color), 'stroke-opacity': opacity, 'stroke-width': lineWidth(drawing) };
    const hold = { d, 'stroke-width': Math.max(lineWidth(drawing), grip), class: 'drawn-grip' };
    svg.append(svgElement('path', line), svgElement('path', hold));
  }
  return svg;
}

/** The page may load nothing but what is the program's own, so that pictures are painted. */
function picture({ base64, width, height }: Picture, opacity: number) {
  const pixels = newCanvas(width, height);
  pixels.style.opacity = String(opacity);
  const file = new Blob([Uint8Array.from(atob(base64), (byte) => byte.charCodeAt(0))]);
  createImageBitmap(file).then((bitmap) => {
    pixels.getContext('2d')!.drawImage(bitmap, 0, 0, width, height);
    bitmap.close();
  }, notifyFailure);
  return pixels;
}

function words({ text = '', wrapped = text, fontSize = 12, color, opacity }: Drawing) {
  const element = newElement('div', { className: 'drawn-words', textContent: wrapped });
  element.style.color = css(color);
  element.style.opacity = String(opacity);
  styleText(element, fontSize);
  return element;
}

/** Shows one drawing on its page as it will be in a file. */
export class DrawingElement {
  readonly element = newElement('div', { className: 'drawing' });
  #shown?: { drawing: Drawing; page: Page };

  constructor({ id, kind }: Drawing) {
    this.element.dataset.kind = kind;
    this.element.dataset.drawing = String(id);
  }

  show(drawing: Drawing, page: Page) {
    const former = this.#shown;
    if (former?.drawing === drawing && former.page === page) return;
    this.#shown = { drawing, page };
    const isStroked = drawing.kind === 'line' || drawing.kind === 'ink';
    const pad = isStroked ? Math.max(lineWidth(drawing), grip) / 2 : 0;
    const { box, rotation } = drawing;
    putAt(this.element, {
      x: box.x - pad / page.width,
      y: box.y - pad / page.height,
      width: box.width + (2 * pad) / page.width,
      height: box.height + (2 * pad) / page.height,
    });
    this.element.style.transform = rotation ? `rotate(${-rotation}deg)` : '';
    if (!former || !looksSame(former, { drawing, page })) this.#draw(drawing, page, pad);
  }

  #draw(drawing: Drawing, page: Page, pad: number) {
    const content = drawing.picture
      ? picture(drawing.picture, drawing.opacity)
      : drawing.kind === 'text'
        ? words(drawing)
        : shape(drawing, page, pad);
    this.element.replaceChildren(content);
    this.element.ariaLabel = nameOf(drawing);
  }
}

type Shown = { drawing: Drawing; page: Page };

/** Whether it was only moved or turned, or fills its box whatever size that has. */
function looksSame(former: Shown, now: Shown) {
  const size = ({ drawing: { box }, page }: Shown) =>
    [box.width * page.width, box.height * page.height].map((side) => side.toFixed(3)).join();
  const { box: _, rotation: __, ...look } = now.drawing;
  const isSame = Object.entries(look).every(([key, value]) => former.drawing[key as keyof Drawing] === value);
  const stretches = now.drawing.picture !== undefined || now.drawing.kind === 'text';
  return isSame && (stretches || size(former) === size(now));
}
