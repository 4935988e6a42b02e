/** First and last page, counted from 0, both included. */
type PageRange = [start: number, end: number];

/**
 * Reads what people type for pages, such as "1-3, 5, 8-": numbers from 1, ranges that may be open
 * at one end, separated by commas, semicolons or spaces. Answers nothing if any of it makes no
 * sense or names a page that is not there.
 */
export function parsePageRanges(input: string, pageCount: number): PageRange[] | undefined {
  const parts = input
    .replace(/\s*[-–—]\s*/g, '-')
    .split(/[\s,;]+/)
    .filter(Boolean);
  const ranges = parts.map((part) => parseRange(part, pageCount));
  return ranges.length > 0 && ranges.every((range) => range !== undefined) ? ranges : undefined;
}

function parseRange(part: string, pageCount: number): PageRange | undefined {
  const match = /^(\d*)(-?)(\d*)$/.exec(part);
  if (!match || part === '-') return undefined;
  const [, first, dash, last] = match;
  const start = first ? Number(first) : 1;
  const end = !dash ? start : last ? Number(last) : pageCount;
  if (start < 1 || end > pageCount || start > end) return undefined;
  return [start - 1, end - 1];
}

export function pagesIn(ranges: readonly PageRange[]): number[] {
  return ranges.flatMap(([start, end]) =>
    Array.from({ length: end - start + 1 }, (_, offset) => start + offset),
  );
}

/** Writes page indexes, in ascending order, as people read them: "1–3, 5". */
export function describePages(indices: readonly number[]): string {
  const ranges: PageRange[] = [];
  for (const index of indices) {
    const last = ranges.at(-1);
    if (last && last[1] === index - 1) last[1] = index;
    else ranges.push([index, index]);
  }
  return ranges
    .map(([start, end]) => (start === end ? `${start + 1}` : `${start + 1}–${end + 1}`))
    .join(', ');
}
