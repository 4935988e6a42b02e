// How the text of a drawing stands in its box: as the files that are made from the document have it.
import type { Page } from '../documents/open-document';
import { resizeTurned } from '../viewer/area';
import type { Rect } from '../viewer/places';
import { programFont } from '../fonts/program-fonts';
import { newElement } from '../widgets/element';
import type { Drawing } from './drawings';

/** Of the font, in parts of its size. */
const ascent = 0.928;
const descent = 0.235;
const lineHeight = ascent + descent;

/** In points, on each side of the text. */
const paddingOf = (size: number) => Math.min(Math.max(size * 0.18, 2), 8);

/** Of the first line, below the upper edge of the box. */
export const baselineOf = (size: number) => paddingOf(size) + ascent * size;

const heightOf = (lines: number, size: number) => lines * size * lineHeight + 2 * paddingOf(size);

/**
 * The web view begins letters and lines on whole pixels, and small text would grow longer than it is in
 * the file. So it is laid out large, and shown in its own size.
 */
const enlargement = 32;

export function points(number: number) {
  return `calc(${number} * var(--point))`;
}

/**
 * Makes text in the element look as it will be saved, in an element as large as the box. It stands at
 * the bottom, or grows downwards.
 */
export function styleText(element: HTMLElement, size: number, from: 'top' | 'bottom' = 'bottom') {
  const { style } = element;
  style.fontFamily = programFont;
  style.fontSize = points(size * enlargement);
  style.lineHeight = String(lineHeight);
  style.left = style[from] = points(paddingOf(size));
  style.transformOrigin = `0 ${from === 'top' ? 0 : 100}%`;
  style.transform = `scale(${1 / enlargement})`;
}

/** Around what is typed, in pixels of the screen. */
export function outlineText({ style }: HTMLElement, width: number, offset: number) {
  style.outline = `${width * enlargement}px dashed var(--accent)`;
  style.outlineOffset = `${offset * enlargement}px`;
}

export function setTextWidth({ style }: HTMLElement, width: number, size: number) {
  style.maxWidth = points((width - 2 * paddingOf(size)) * enlargement);
}

interface LaidOutText {
  /** Of the box, in points. */
  width: number;
  height: number;
  /** None where the text stands as it was typed. */
  wrapped?: string;
}

/** The box in this size, in points: the text begins where it began, as far as the page has room. */
export function resizedText(
  { box, rotation = 0 }: Drawing,
  page: Page,
  width: number,
  height: number,
): Rect {
  const resized = { ...box, width: width / page.width, height: height / page.height };
  if (rotation) return resizeTurned(box, -rotation, page, [0, 0], () => resized);
  // What is higher than the page ends there, as it does in the file.
  return { ...resized, y: Math.min(Math.max(box.y, 0), 1 - resized.height) };
}

/** Where the box of a level text begins whose lines are so high, both in heights of the page. */
export function placedText(drawing: Drawing, page: Page, height: number) {
  const around = 2 * paddingOf(drawing.fontSize ?? 12);
  return resizedText(drawing, page, 0, height * page.height + around).y;
}

/** The box that a text needs, and its lines, if it may be so wide. All in points. */
export function layOutText(text: string, size: number, widest: number): LaidOutText {
  const field = newElement('div', { className: 'drawn-words measured', textContent: text });
  field.style.setProperty('--point', '1px');
  styleText(field, size);
  // A little more than it needs: what fits exactly must not be broken.
  setTextWidth(field, widest + 0.02, size);
  document.body.append(field);
  try {
    const lines = text ? linesIn(field.firstChild as Text) : [''];
    const width = field.getBoundingClientRect().width + 2 * paddingOf(size);
    const wrapped = lines.join('\n');
    return {
      width: wrapped === text ? width : widest,
      height: heightOf(lines.length, size),
      wrapped: wrapped === text ? undefined : wrapped,
    };
  } finally {
    field.remove();
  }
}

/** After a change of its size: only a text that was broken keeps its width. */
export function layOutAgain(drawing: Drawing, page: Page): Drawing {
  const { box, text = '', fontSize = 12, wrapped } = drawing;
  const widest = (wrapped === undefined ? 1 - box.x : box.width) * page.width;
  const laidOut = layOutText(text, fontSize, widest);
  const { width, height } = laidOut;
  return { ...drawing, wrapped: laidOut.wrapped, box: resizedText(drawing, page, width, height) };
}

function linesIn(node: Text) {
  const lines = [''];
  const range = document.createRange();
  let bottom = Infinity;
  let place = 0;
  for (const character of node.data) {
    const start = place;
    place += character.length;
    if (character === '\n') {
      lines.push('');
      bottom = Infinity;
      continue;
    }
    range.setStart(node, start);
    range.setEnd(node, place);
    // The first may belong to the end of the line before.
    const rect = [...range.getClientRects()].at(-1);
    if (rect && rect.top >= bottom) {
      // The blank at which it was broken.
      lines[lines.length - 1] = lines.at(-1)!.trimEnd();
      lines.push('');
    }
    if (rect) bottom = rect.bottom - rect.height / 4;
    lines[lines.length - 1] += character;
  }
  return lines;
}
