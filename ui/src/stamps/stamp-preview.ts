// Shows on the pages what a stamp will put there, before it is applied. Places are in points from
// the lower left corner of the page as displayed, as the commands place stamps.
import { effect } from '@preact/signals';
import type { RgbaColor } from '../bridge/text';
import type { OpenDocument } from '../documents/open-document';
import { type PageLayer, type PageView, svgElement } from '../viewer/layers';
import { pointer, startPageTool } from '../viewer/page-tool';
import { programFont } from '../fonts/program-fonts';
import { notifyFailure } from '../widgets/notices';
import { hex } from '../widgets/colour-field';
import { type StampFont, loadStampFont } from '../fonts/stamp-font';
import './stamps.css';

/**
 * `draw` makes what lies on a page, anew whenever a signal that it reads has changed. Escape, or
 * another tool, ends it. Answers how to take it away.
 */
export function previewStamps(
  document: OpenDocument,
  draw: (view: PageView) => Node[],
  ended: () => void,
) {
  loadStampFont().catch(notifyFailure);
  const layer: PageLayer = {
    kind: 'tool',
    show(view) {
      if (view.document !== document) return;
      view.element.ariaHidden = 'true';
      return effect(() => view.element.replaceChildren(...draw(view)));
    },
  };
  // Beside the preview, pages answer as always.
  return startPageTool({ ...pointer, layer, ended });
}

/** Holds the texts of one page. */
export function textSheet({ page }: PageView, texts: Node[]) {
  const { width, height } = page.value;
  const sheet = svgElement('svg', { class: 'stamp-sheet', viewBox: `0 ${-height} ${width} ${height}` });
  sheet.append(...texts);
  return sheet;
}

export interface ShownText {
  text: string;
  size: number;
  color: RgbaColor;
  opacity: number;
  /** Where the text begins. */
  x: number;
  y: number;
  /** Counter-clockwise about this point, which is measured from where the text begins. */
  turn?: { degrees: number; x: number; y: number };
}

export function shownText(font: StampFont, { text, size, color, opacity, x, y, turn }: ShownText) {
  const turned = turn ? ` rotate(${-turn.degrees} ${turn.x} ${-turn.y})` : '';
  const element = svgElement('text', {
    transform: `translate(${x} ${-y})${turned}`,
    // The web view itself would put letters on whole pixels.
    x: font.starts(text, size).join(' '),
    'font-family': programFont,
    'font-size': size,
    fill: hex(color),
    'fill-opacity': opacity,
    // The engine draws letters a little stronger. Through an opaque colour no edge shows twice.
    stroke: opacity === 1 ? hex(color) : 'none',
    'stroke-width': 0.022 * size,
  });
  element.textContent = text;
  return element;
}
