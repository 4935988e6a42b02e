import type { PagePlace, Rect } from '../bridge/boxes';
import { fromPoints, toPoints } from '../viewer/places';
import { type Drawing, boxedPoints, pointsOnPage, within } from './drawings';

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
  if (drawing.points) {
    const points = pointsOnPage(drawing);
    const movedPoints = points.flatMap((x, index) => {
      if (index % 2 === 1) return [];
      const point = moved({ x, y: points[index + 1]!, width: 0, height: 0 });
      return [point.x, point.y];
    });
    return { ...drawing, ...boxedPoints(movedPoints) };
  }
  const box = moved(drawing.box);
  const lines = drawing.lines?.map((line) => {
    const { x, y, width, height } = moved(within(drawing.box, line));
    return {
      x: (x - box.x) / box.width,
      y: (y - box.y) / box.height,
      width: width / box.width,
      height: height / box.height,
    };
  });
  return { ...drawing, box, lines };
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
