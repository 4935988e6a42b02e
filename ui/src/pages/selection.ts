interface PickOptions {
  /** Ctrl: add the page or take it out. */
  toggle: boolean;
  /** Shift: everything from the page picked before. */
  extend: boolean;
}

/** The pages selected after one was picked, as in a file manager. */
export function pickPage(
  ids: readonly number[],
  selected: ReadonlySet<number>,
  from: number,
  to: number,
  { toggle, extend }: PickOptions,
): Set<number> {
  const picked = ids[to]!;
  if (extend) {
    const range = ids.slice(Math.min(from, to), Math.max(from, to) + 1);
    return new Set(toggle ? [...selected, ...range] : range);
  }
  if (!toggle) return new Set([picked]);
  const result = new Set(selected);
  if (!result.delete(picked)) result.add(picked);
  return result;
}

/** The order of pages (by former index) after moving some to the gap before page `target`. */
export function orderAfterMove(count: number, moved: readonly number[], target: number): number[] {
  const moving = new Set(moved);
  const all = Array.from({ length: count }, (_, index) => index);
  const staying = (index: number) => !moving.has(index);
  return [
    ...all.slice(0, target).filter(staying),
    ...all.filter((index) => moving.has(index)),
    ...all.slice(target).filter(staying),
  ];
}
