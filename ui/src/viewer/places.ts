import { type ReadonlySignal, effect, signal } from '@preact/signals';
import { type PagePlace, type PointBox, type Rect, pagePlaces } from '../bridge/boxes';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument, Page } from '../documents/open-document';
import { newElement } from '../widgets/element';
import { notifyFailure } from '../widgets/notices';

export type { PagePlace, PointBox, Rect };

export const wholePage: Rect = { x: 0, y: 0, width: 1, height: 1 };

export const holdsPoint = (rect: Rect, x: number, y: number) =>
  x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height;

/** The smallest that holds them all. */
export function around(rects: readonly Rect[]): Rect {
  const x = Math.min(...rects.map((rect) => rect.x));
  const y = Math.min(...rects.map((rect) => rect.y));
  const right = Math.max(...rects.map((rect) => rect.x + rect.width));
  const bottom = Math.max(...rects.map((rect) => rect.y + rect.height));
  return { x, y, width: right - x, height: bottom - y };
}

export const overlaps = (a: Rect, b: Rect) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;

/** A point on a page as displayed, in fractions of its size; outside 0 to 1 beside the page. */
export interface PagePoint {
  page: Page;
  x: number;
  y: number;
}

/** Places an element on its page. */
export function putAt(element: HTMLElement, { x, y, width, height }: Rect) {
  const { style } = element;
  style.position = 'absolute';
  style.left = `${x * 100}%`;
  style.top = `${y * 100}%`;
  style.width = `${width * 100}%`;
  style.height = `${height * 100}%`;
}

/** For the layer of a page. */
export function elementAt(rect: Rect, className: string) {
  const element = newElement('div', { className });
  putAt(element, rect);
  return element;
}

/**
 * What the fractions of a rectangle are measured in.
 * - "visible": what is seen of the page, as displayed. Text, drawings, redaction marks, signatures,
 *   and everything on the screen.
 * - "media": the whole sheet, as displayed. Comments and form fields.
 * - "mediaUnturned": the whole sheet before it is turned. Links.
 */
export type Frame = 'visible' | 'media' | 'mediaUnturned';

function boxAndTurn({ media, visible, rotation }: PagePlace, frame: Frame) {
  return {
    box: frame === 'visible' ? visible : media,
    rotation: frame === 'mediaUnturned' ? 0 : rotation,
  };
}

/** The rectangle in points of the page. */
export function toPoints(place: PagePlace, frame: Frame, rect: Rect): PointBox {
  const { box, rotation } = boxAndTurn(place, frame);
  const [left, bottom, right, top] = box;
  const { x, y, width, height } = turnBack(rect, rotation);
  return [
    left + x * (right - left),
    top - (y + height) * (top - bottom),
    left + (x + width) * (right - left),
    top - y * (top - bottom),
  ];
}

/** What `toPoints` makes, turned round. */
export function fromPoints(place: PagePlace, frame: Frame, points: PointBox): Rect {
  const { box, rotation } = boxAndTurn(place, frame);
  const [left, bottom, right, top] = box;
  const unturned = {
    x: (points[0] - left) / (right - left),
    y: (top - points[3]) / (top - bottom),
    width: (points[2] - points[0]) / (right - left),
    height: (points[3] - points[1]) / (top - bottom),
  };
  return turnBack(unturned, (360 - rotation) % 360);
}

/** Where on the displayed page something lies that a command measures in this frame. */
export function seenRect(place: PagePlace, frame: Frame, rect: Rect): Rect {
  return fromPoints(place, 'visible', toPoints(place, frame, rect));
}

/** The same for x y x y ... */
export function seenPoints(place: PagePlace, frame: Frame, points: readonly number[]): number[] {
  const seen: number[] = [];
  for (let i = 0; i + 1 < points.length; i += 2) {
    const { x, y } = seenRect(place, frame, { x: points[i]!, y: points[i + 1]!, width: 0, height: 0 });
    seen.push(x, y);
  }
  return seen;
}

/** What to hand to a command that measures in this frame for a place on the displayed page. */
export function framedRect(place: PagePlace, frame: Frame, seen: Rect): Rect {
  return fromPoints(place, frame, toPoints(place, 'visible', seen));
}

/** The rectangle as it lies on the page before that was turned clockwise. */
function turnBack({ x, y, width, height }: Rect, rotation: number): Rect {
  switch (rotation) {
    case 90:
      return { x: y, y: 1 - x - width, width: height, height: width };
    case 180:
      return { x: 1 - x - width, y: 1 - y - height, width, height };
    case 270:
      return { x: 1 - y - height, y: x, width: height, height: width };
    default:
      return { x, y, width, height };
  }
}

type Places = ReadonlyMap<number, PagePlace>;

/** By the look of the page: one that changes is another one here. */
const known = ofDocument(() => signal<Places>(new Map()));
const underWay = new WeakMap<OpenDocument, Promise<void>>();

/**
 * The boxes and rotation of a page. None when the page has changed or gone before they came: who
 * shows it will ask again for the new one.
 */
export async function placeOf(document: OpenDocument, page: Page): Promise<PagePlace | undefined> {
  const isThere = () => document.pages.peek().some(({ look }) => look === page.look);
  while (isThere()) {
    const place = known(document).peek().get(page.look);
    if (place) return place;
    if (!underWay.has(document)) {
      underWay.set(document, ask(document).finally(() => underWay.delete(document)));
    }
    await underWay.get(document);
  }
  return undefined;
}

/** Those of all pages. One that has changed is missing for a moment. */
export const knownPlaces = ofDocument((document): ReadonlySignal<Places> => {
  effect(() => {
    const places = known(document).peek();
    const changed = document.pages.value.find(({ look }) => !places.has(look));
    if (changed) placeOf(document, changed).catch(notifyFailure);
  });
  return known(document);
});

/**
 * Things that a command tells of by the numbers of their pages, with where these lie: `show` gets them
 * whenever others are told. Pages that move meanwhile keep what is known of them until there is an answer.
 */
export function placeTold<Told, Thing>(
  document: OpenDocument,
  told: ReadonlySignal<Told | undefined>,
  listed: (told: Told) => readonly (readonly [page: number, thing: Thing])[],
  show: (placed: (readonly [thing: Thing, page: Page, place: PagePlace])[]) => void,
) {
  let shown: Told | undefined;
  effect(() => {
    const now = told.value;
    if (!now || now === shown) return;
    const things = listed(now);
    // Most documents have none, and need not be asked for their pages.
    const places = things.length > 0 ? knownPlaces(document).value : undefined;
    const pages = document.pages.peek();
    const placed = things.flatMap(([number, thing]) => {
      const page = pages[number];
      const place = page && places?.get(page.look);
      return place ? [[thing, page, place] as const] : [];
    });
    // The others are about to come.
    if (placed.length < things.length) return;
    shown = now;
    show(placed);
  });
}

/** The page has changed, but not where it lies: nobody needs to ask for that. */
export function keepPlace(document: OpenDocument, former: Page, changed: Page) {
  const places = known(document);
  const place = places.peek().get(former.look);
  if (place) places.value = new Map(places.peek()).set(changed.look, place);
}

async function ask(document: OpenDocument) {
  const places = await document.whatHolds(async (pages) => {
    const told = await pagePlaces(document.id);
    return pages.map((page, index) => [page.look, told[index]!] as const);
  });
  known(document).value = new Map(places);
}
