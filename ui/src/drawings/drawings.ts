// What the user has drawn on the pages of an open document. The document's file is without it: it
// becomes annotations only in the files that are made from the document (`asInputs`).
//
//   const { drawings } = document;
//   drawings.all.value                                   // from bottom to top; a signal
//   drawings.on(page)                                    // those of one page
//   document.changeDrawings(put({ ...drawing, opacity: 0.5 }));   // changes or adds: one undo step
//   document.changeDrawings(put(newDrawing({ page: page.id, kind: 'ellipse', ... })));
//   document.changeDrawings(without(ids));
//   document.changeDrawings(replaceAll(former, others)); // after pages have changed
//
// Drawings are never changed in place: one that is the same object looks the same. While one is being
// dragged, the layer shows it elsewhere, and the store learns of it when it is released.
import { computed, signal } from '@preact/signals';
import { type Rect, isNear } from '../bridge/boxes';
import type { AnnotationInput, Color } from '../bridge/drawings';
import { author } from '../documents/author';

export type { Color };
export type DrawingKind = AnnotationInput['kind'];

export interface Picture {
  /** The picture's file. */
  readonly base64: string;
  /** In pixels. */
  readonly width: number;
  readonly height: number;
}

export interface Drawing {
  /** Those drawn later have a higher one and lie above. */
  readonly id: number;
  /** The `id` of its page, which stays when the page moves. The page may be gone: undo brings it back. */
  readonly page: number;
  readonly kind: DrawingKind;
  /**
   * In fractions of the visible page as displayed. A line's or a pen's box is that of its points, so
   * that one side can be 0; a picture fills it before it is turned about the middle.
   */
  readonly box: Rect;
  /**
   * In fractions of the box: x, y, x, y... of "line" and "ink", and of a highlighting over text two corners
   * that lie opposite each other, of one line after the other.
   */
  readonly points?: readonly number[];
  readonly color: Color;
  readonly opacity: number;
  /** In points, as the font's size. */
  readonly strokeWidth: number;
  readonly text?: string;
  /** The text in the lines that it has on the page, where it was too long for them as typed. */
  readonly wrapped?: string;
  readonly fontSize?: number;
  readonly picture?: Picture;
  /** Of a picture, in degrees, counter-clockwise. */
  readonly rotation?: number;
  /** In seconds since 1970. */
  readonly created?: number;
}

/** What becomes of each drawing named here; without a drawing, it goes. */
export type DrawingChange = readonly { readonly id: number; readonly drawing?: Drawing }[];

let lastId = 0;

export function newDrawing(drawing: Omit<Drawing, 'id'>): Drawing {
  return { created: Math.floor(Date.now() / 1000), ...drawing, id: ++lastId };
}

export function put(...drawings: readonly Drawing[]): DrawingChange {
  return drawings.map((drawing) => ({ id: drawing.id, drawing }));
}

export function without(ids: Iterable<number>): DrawingChange {
  return [...ids].map((id) => ({ id }));
}

function changed(drawings: readonly Drawing[], change: DrawingChange): readonly Drawing[] {
  const byId = new Map(drawings.map((drawing) => [drawing.id, drawing]));
  for (const { id, drawing } of change) {
    if (drawing) byId.set(id, drawing);
    else byId.delete(id);
  }
  return [...byId.values()].sort((a, b) => a.id - b.id);
}

/** The drawings of one document. Only the document changes them: see its `changeDrawings`. */
export class Drawings {
  /** As the document's history knows them. */
  #recorded = signal<readonly Drawing[]>([]);
  /** Made while other work was under way, and already shown. */
  #waiting = signal<readonly DrawingChange[]>([]);

  readonly all = computed(() => this.#waiting.value.reduce(changed, this.#recorded.value));
  readonly isWaiting = computed(() => this.#waiting.value.length > 0);
  #byPage = computed(() => {
    const byPage = new Map<number, Drawing[]>();
    for (const drawing of this.all.value) {
      const here = byPage.get(drawing.page);
      if (here) here.push(drawing);
      else byPage.set(drawing.page, [drawing]);
    }
    return byPage;
  });

  on(page: { id: number }): readonly Drawing[] {
    return this.#byPage.value.get(page.id) ?? [];
  }

  get recorded() {
    return this.#recorded.peek();
  }

  /** Shows the change until it is its turn. */
  announce(change: DrawingChange) {
    this.#waiting.value = [...this.#waiting.peek(), change];
  }

  /** Answers the change that leads back. */
  take(change: DrawingChange): DrawingChange {
    const former = new Map(this.recorded.map((drawing) => [drawing.id, drawing]));
    const back = [...new Set(change.map(({ id }) => id))].map((id) => ({ id, drawing: former.get(id) }));
    this.#recorded.value = changed(this.recorded, change);
    this.#waiting.value = this.#waiting.peek().filter((other) => other !== change);
    return back;
  }

  resume(drawings: readonly Drawing[]) {
    lastId = drawings.reduce((last, { id }) => Math.max(last, id), lastId);
    this.#recorded.value = drawings;
  }
}

/** What others who open the file see among its comments. */
export const isComment = ({ kind, text }: Drawing) =>
  kind === 'highlight' || (kind === 'text' && Boolean(text?.trim()));

/** For the commands that write drawings into a file; without those whose page has gone. */
export function asInputs(drawings: readonly Drawing[], pages: readonly { id: number }[]) {
  const indices = new Map(pages.map(({ id }, index) => [id, index]));
  return drawings.flatMap((drawing): AnnotationInput[] => {
    const page = indices.get(drawing.page);
    if (page === undefined) return [];
    const { kind, box, color, opacity, strokeWidth, text, fontSize, picture, rotation } = drawing;
    const by = isComment(drawing) && {
      author: author.peek() || undefined,
      created: drawing.created,
    };
    const common = { kind, page, color, opacity, strokeWidth, fontSize, rotation, ...by };
    const points = drawing.points && pointsOnPage(drawing);
    if (points && kind !== 'highlight') return [{ ...common, points }];
    const rect = { ...box, page };
    const words = drawing.wrapped ?? text;
    return [{ ...common, rect, points, text: words, imageBase64: picture?.base64 }];
  });
}

/** Of a highlighting over text one for each line. */
export function placesOf(drawing: Pick<Drawing, 'kind' | 'box' | 'points'>): readonly Rect[] {
  if (drawing.kind !== 'highlight' || !drawing.points) return [drawing.box];
  const corners = pointsOnPage(drawing);
  return corners.flatMap((x, at) => {
    const [y, right, bottom] = corners.slice(at + 1) as [number, number, number];
    return at % 4 === 0 ? { x, y, width: right - x, height: bottom - y } : [];
  });
}

export const boxedLines = (rects: readonly Rect[]) =>
  boxedPoints(rects.flatMap(({ x, y, width, height }) => [x, y, x + width, y + height]));

/** Only highlightings change their shape with the text that they lie on. */
export function movedTo(drawing: Drawing, places: readonly Rect[]): Drawing {
  const former = placesOf(drawing);
  const stays = places.length === former.length && places.every((place, at) => isNear(place, former[at]!));
  if (stays) return drawing;
  if (drawing.kind === 'highlight') return { ...drawing, ...boxedLines(places) };
  const { x, y } = places[0]!;
  return { ...drawing, box: { ...drawing.box, x, y } };
}

export function pointsOnPage({ box, points = [] }: Pick<Drawing, 'box' | 'points'>) {
  return points.map((value, index) =>
    index % 2 === 0 ? box.x + value * box.width : box.y + value * box.height,
  );
}

/** The box around these points of the page, and the points within it. */
export function boxedPoints(points: readonly number[]): Required<Pick<Drawing, 'box' | 'points'>> {
  const xs = points.filter((_, index) => index % 2 === 0);
  const ys = points.filter((_, index) => index % 2 === 1);
  const least = (values: number[]) => values.reduce((a, b) => Math.min(a, b), Infinity);
  const most = (values: number[]) => values.reduce((a, b) => Math.max(a, b), -Infinity);
  const x = least(xs);
  const y = least(ys);
  const box = { x, y, width: most(xs) - x, height: most(ys) - y };
  const inBox = (value: number, start: number, length: number) =>
    length > 0 ? (value - start) / length : 0;
  return {
    box,
    points: points.map((value, index) =>
      index % 2 === 0 ? inBox(value, x, box.width) : inBox(value, y, box.height),
    ),
  };
}
