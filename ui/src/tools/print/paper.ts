import type { Size } from '../../bridge/boxes';
import type { PrintSheet } from '../../bridge/printing';

const inch = 72;
export const millimetre = 72 / 25.4;
/** What printers leave white at the edges. */
const margin = 18;
/** Sizes of pages are often rounded. */
const tolerance = 3;

/** In points, upright. The names are those of the print command. */
export const papers: { name: string; label: string; size: Size }[] = [
  { name: 'a4', label: 'A4', size: { width: 210 * millimetre, height: 297 * millimetre } },
  { name: 'a3', label: 'A3', size: { width: 297 * millimetre, height: 420 * millimetre } },
  { name: 'a2', label: 'A2', size: { width: 420 * millimetre, height: 594 * millimetre } },
  { name: 'letter', label: 'Letter', size: { width: 8.5 * inch, height: 11 * inch } },
  { name: 'legal', label: 'Legal', size: { width: 8.5 * inch, height: 14 * inch } },
  { name: 'tabloid', label: 'Tabloid', size: { width: 11 * inch, height: 17 * inch } },
  { name: 'archC', label: 'Arch C', size: { width: 18 * inch, height: 24 * inch } },
  { name: 'archD', label: 'Arch D', size: { width: 24 * inch, height: 36 * inch } },
  { name: 'archE', label: 'Arch E', size: { width: 36 * inch, height: 48 * inch } },
];

/** The short side first: paper that is stated lying is no known one to printers. */
export function upright({ width, height }: Size): Size {
  return { width: Math.min(width, height), height: Math.max(width, height) };
}

export function paperLike(size: Size) {
  const { width, height } = upright(size);
  return papers.find(
    ({ size: paper }) =>
      Math.abs(paper.width - width) < tolerance && Math.abs(paper.height - height) < tolerance,
  );
}

/** How the print service places a page: as it is, in the middle, unless one of the file is too large. */
export function placePage(page: Size, paper: Size, allPages: readonly Size[]) {
  const isWide = page.width > page.height;
  const sheet = isWide ? { width: paper.height, height: paper.width } : paper;
  const isTooLarge = allPages.some((other) => {
    const { width, height } = upright(other);
    return width > paper.width + tolerance || height > paper.height + tolerance;
  });
  const scale = isTooLarge
    ? Math.min((sheet.width - 2 * margin) / page.width, (sheet.height - 2 * margin) / page.height)
    : 1;
  const width = page.width * scale;
  const height = page.height * scale;
  return {
    sheet,
    scale,
    rect: {
      x: Math.max((sheet.width - width) / 2, 0),
      y: Math.max((sheet.height - height) / 2, 0),
      width,
      height,
    },
  };
}

export function printSheets(
  indices: readonly number[],
  allPages: readonly Size[],
  paper: Size,
): PrintSheet[] {
  return indices.map((index, place) => {
    const { width, height } = allPages[index]!;
    const { rect, scale } = placePage({ width, height }, paper, allPages);
    return {
      key: `page-${index}`,
      sheetNumber: place + 1,
      pageIndex: index,
      pageNumber: index + 1,
      sourceSize: { width, height },
      paperSize: paper,
      placedRect: rect,
      sourceScale: scale,
    };
  });
}

/** Where a page comes out when both sides are printed. An odd last page has an empty back. */
export function sideOf(sheets: readonly PrintSheet[], place: number) {
  const isReversed = sheets.length > 1 && sheets[0]!.pageIndex > sheets[1]!.pageIndex;
  const sheetCount = Math.ceil(sheets.length / 2);
  const inOrder = isReversed ? sheets.length - 1 - place : place;
  const sheet = Math.floor(inOrder / 2);
  return {
    sheet: isReversed ? sheetCount - sheet : sheet + 1,
    sheetCount,
    isBack: inOrder % 2 === 1,
  };
}
