import type { Size } from '../../bridge/boxes';
import type { Rect } from '../../viewer/places';
import type { IconName } from '../../widgets/icon';

/** Answers the boxes in the same order; all are in points of their page. */
type Arrange = (boxes: readonly Rect[]) => Rect[];

const starts = { x: 'width', y: 'height' } as const;
type Axis = keyof typeof starts;

/** `to` is 0 for the near edge, 0.5 for the middle and 1 for the far edge. */
const align = (axis: Axis, to: number): Arrange => (boxes) => {
  const side = starts[axis];
  const near = Math.min(...boxes.map((box) => box[axis]));
  const far = Math.max(...boxes.map((box) => box[axis] + box[side]));
  return boxes.map((box) => ({ ...box, [axis]: near + (far - near - box[side]) * to }));
};

/** The outer ones stay; between all of them there is the same space. */
const distribute = (axis: Axis): Arrange => (boxes) => {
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
};

/** The first one gives the size, or what is taken of it. */
const resize = (sizeOf: (first: Rect) => Partial<Size>): Arrange => (boxes) =>
  boxes.map((box) => ({ ...box, ...sizeOf(boxes[0]!) }));

export type ArrangementName =
  | 'left' | 'centre' | 'right' | 'top' | 'middle' | 'bottom' | 'across' | 'down' | 'width' | 'height' | 'size';

export interface Arrangement {
  icon: IconName;
  arrange: Arrange;
  /** In between, at least one has to be moved. */
  isSpacing?: true;
}

/** What can be done with several fields at once. */
export const arrangements: Record<ArrangementName, Arrangement> = {
  left: { icon: 'M3.5 3v14M6 5.5h10v3H6zM6 11.5h6v3H6z', arrange: align('x', 0) },
  centre: { icon: 'M10 3v2.5M10 8.5v3M10 14.5V17M5 5.5h10v3H5zM7 11.5h6v3H7z', arrange: align('x', 0.5) },
  right: { icon: 'M16.5 3v14M4 5.5h10v3H4zM8 11.5h6v3H8z', arrange: align('x', 1) },
  top: { icon: 'M3 3.5h14M5.5 6h3v10h-3zM11.5 6h3v6h-3z', arrange: align('y', 0) },
  middle: { icon: 'M3 10h2.5M8.5 10h3M14.5 10H17M5.5 5h3v10h-3zM11.5 7h3v6h-3z', arrange: align('y', 0.5) },
  bottom: { icon: 'M3 16.5h14M5.5 4h3v10h-3zM11.5 8h3v6h-3z', arrange: align('y', 1) },
  across: { icon: 'M3 3v14M17 3v14M8 6.5h4v7H8z', arrange: distribute('x'), isSpacing: true },
  down: { icon: 'M3 3h14M3 17h14M6.5 8h7v4h-7z', arrange: distribute('y'), isSpacing: true },
  width: { icon: 'M3 4v12M17 4v12M6 10h8M8 8l-2 2 2 2M12 8l2 2-2 2', arrange: resize(({ width }) => ({ width })) },
  height: { icon: 'M4 3h12M4 17h12M10 6v8M8 8l2-2 2 2M8 12l2 2 2-2', arrange: resize(({ height }) => ({ height })) },
  size: { icon: 'M3.5 3.5h13v13h-13zM7 13l6-6M9.5 7H13v3.5M10.5 13H7V9.5', arrange: resize(({ width, height }) => ({ width, height })) },
};
