import { computed, signal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { attempt } from '../widgets/notices';
import { openFiles } from './opening';

/** In CSS pixels. */
export interface Point {
  x: number;
  y: number;
}

/** A part of the window that does something else with dropped files than opening them. */
export interface DropTarget {
  takes: (point: Point) => boolean;
  drop: (paths: string[], point: Point) => unknown;
}

const targets = signal<readonly DropTarget[]>([]);

/** Where files of another program are held over the window. */
export const filesOver = signal<Point | undefined>(undefined);

function targetAt(point: Point | undefined) {
  return point && targets.value.findLast((target) => target.takes(point));
}

/** The part of the window that would take the files. */
export const dropTarget = computed(() => targetAt(filesOver.value));

/** Answers how to take it away. Of several that take the same point, the last added gets it. */
export function addDropTarget(target: DropTarget) {
  targets.value = [...targets.value, target];
  return () => {
    targets.value = targets.value.filter((other) => other !== target);
  };
}

/** As long as the component is there. Answers whether files are held over it. */
export function useDropTarget(takes: DropTarget['takes'], drop: DropTarget['drop']) {
  const target = useRef<DropTarget>({ takes, drop }).current;
  useEffect(() => addDropTarget(target), []);
  return dropTarget.value === target;
}

/** The window tells places as parts of the page's width and height. */
const inPage = ({ x, y }: Point): Point => ({ x: x * innerWidth, y: y * innerHeight });

export function dragFiles(at: Point | null) {
  filesOver.value = at ? inPage(at) : undefined;
}

export function dropFiles({ paths, ...at }: Point & { paths: string[] }) {
  const point = inPage(at);
  const target = targetAt(point);
  if (target) void attempt(target, () => target.drop(paths, point));
  else void openFiles(paths);
}
