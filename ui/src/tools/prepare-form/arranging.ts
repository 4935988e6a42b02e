import type { Rect } from '../../viewer/places';
import type { IconName } from '../../widgets/icon';

/** What can be done with several fields at once. */
export const arrangements = {
  left: 'M3.5 3v14M6 5.5h10v3H6zM6 11.5h6v3H6z',
  centre: 'M10 3v2.5M10 8.5v3M10 14.5V17M5 5.5h10v3H5zM7 11.5h6v3H7z',
  right: 'M16.5 3v14M4 5.5h10v3H4zM8 11.5h6v3H8z',
  top: 'M3 3.5h14M5.5 6h3v10h-3zM11.5 6h3v6h-3z',
  middle: 'M3 10h2.5M8.5 10h3M14.5 10H17M5.5 5h3v10h-3zM11.5 7h3v6h-3z',
  bottom: 'M3 16.5h14M5.5 4h3v10h-3zM11.5 8h3v6h-3z',
  across: 'M3 3v14M17 3v14M8 6.5h4v7H8z',
  down: 'M3 3h14M3 17h14M6.5 8h7v4h-7z',
  width: 'M3 4v12M17 4v12M6 10h8M8 8l-2 2 2 2M12 8l2 2-2 2',
  height: 'M4 3h12M4 17h12M10 6v8M8 8l2-2 2 2M8 12l2 2 2-2',
  size: 'M3.5 3.5h13v13h-13zM7 13l6-6M9.5 7H13v3.5M10.5 13H7V9.5',
} satisfies Record<string, IconName>;

export type Arrangement = keyof typeof arrangements;

/** In between, at least one has to be moved. */
export const leastFor = (how: Arrangement) => (how === 'across' || how === 'down' ? 3 : 2);

const starts = { x: 'width', y: 'height' } as const;
type Axis = keyof typeof starts;

/** `to` is 0 for the near edge, 0.5 for the middle and 1 for the far edge. */
function align(boxes: readonly Rect[], axis: Axis, to: number): Rect[] {
  const side = starts[axis];
  const near = Math.min(...boxes.map((box) => box[axis]));
  const far = Math.max(...boxes.map((box) => box[axis] + box[side]));
  return boxes.map((box) => ({ ...box, [axis]: near + (far - near - box[side]) * to }));
}

/** The outer ones stay; between all of them there is the same space. */
function distribute(boxes: readonly Rect[], axis: Axis): Rect[] {
  const side = starts[axis];
  const middle = (box: Rect) => box[axis] + box[side] / 2;
  const inOrder = [...boxes].sort((a, b) => middle(a) - middle(b));
  const last = inOrder.at(-1)!;
  const room = last[axis] + last[side] - inOrder[0]![axis];
  const taken = inOrder.reduce((sum, box) => sum + box[side], 0);
  const space = (room - taken) / (boxes.length - 1);
  const places = new Map<Rect, number>();
  let next = inOrder[0]![axis];
  for (const box of inOrder) {
    places.set(box, next);
    next += box[side] + space;
  }
  return boxes.map((box) => ({ ...box, [axis]: places.get(box)! }));
}

/** The boxes in the same order, in points of their page. The first one gives the size. */
export function arrange(boxes: readonly Rect[], how: Arrangement): Rect[] {
  const { width, height } = boxes[0]!;
  switch (how) {
    case 'left':
      return align(boxes, 'x', 0);
    case 'centre':
      return align(boxes, 'x', 0.5);
    case 'right':
      return align(boxes, 'x', 1);
    case 'top':
      return align(boxes, 'y', 0);
    case 'middle':
      return align(boxes, 'y', 0.5);
    case 'bottom':
      return align(boxes, 'y', 1);
    case 'across':
      return distribute(boxes, 'x');
    case 'down':
      return distribute(boxes, 'y');
    case 'width':
      return boxes.map((box) => ({ ...box, width }));
    case 'height':
      return boxes.map((box) => ({ ...box, height }));
    case 'size':
      return boxes.map((box) => ({ ...box, width, height }));
  }
}
