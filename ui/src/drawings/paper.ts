import type { PagePlace, Rect } from '../bridge/boxes';
import { fromPoints, toPoints } from '../viewer/places';
import { type Drawing, boxedLines, boxedPoints, placesOf, pointsOnPage } from './drawings';

const isSame = (a: PagePlace, b: PagePlace) =>
  a.rotation === b.rotation && a.visible.every((side, index) => side === b.visible[index]);

/** In points, as displayed. */
function sizeOf({ visible: [left, bottom, right, top], rotation }: PagePlace) {
  const [width, height] = [right - left, top - bottom];
  return rotation % 180 === 0 ? { width, height } : { width: height, height: width };
}

/** The drawing on the same place of the paper after the page was turned or cropped. */
export function staysOnPaper(drawing: Drawing, before: PagePlace, after: PagePlace): Drawing {
  if (isSame(before, after)) return drawing;
  const moved = (rect: Rect) => fromPoints(after, 'visible', toPoints(before, 'visible', rect));
  if (drawing.kind === 'text' || drawing.picture) return turnedAbout(drawing, before, after, moved);
  if (drawing.points && drawing.kind === 'highlight')
    return { ...drawing, ...boxedLines(placesOf(drawing).map(moved)) };
  if (drawing.points) {
    const points = pointsOnPage(drawing);
    const movedPoints = points.flatMap((x, index) => {
      if (index % 2 === 1) return [];
      const point = moved({ x, y: points[index + 1]!, width: 0, height: 0 });
      return [point.x, point.y];
    });
    return { ...drawing, ...boxedPoints(movedPoints) };
  }
  return { ...drawing, box: moved(drawing.box) };
}

/** What has an upper side keeps its form and turns about its middle. */
function turnedAbout(
  drawing: Drawing,
  before: PagePlace,
  after: PagePlace,
  moved: (rect: Rect) => Rect,
): Drawing {
  const { x, y, width, height } = drawing.box;
  const middle = moved({ x: x + width / 2, y: y + height / 2, width: 0, height: 0 });
  const [former, present] = [sizeOf(before), sizeOf(after)];
  const across = (width * former.width) / present.width;
  const along = (height * former.height) / present.height;
  const box = { x: middle.x - across / 2, y: middle.y - along / 2, width: across, height: along };
  const rotation = (drawing.rotation ?? 0) + before.rotation - after.rotation;
  return { ...drawing, box, rotation: ((rotation % 360) + 360) % 360 };
}
