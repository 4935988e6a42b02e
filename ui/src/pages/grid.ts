import type { Size } from '../bridge/boxes';
import { clamp } from '../viewer/area';

const gap = 12;
const labelHeight = 26;

/** Equal cells in rows, as many beside each other as fit. */
export class GridLayout {
  readonly count: number;
  readonly columns: number;
  readonly rowHeight: number;
  readonly pictureHeight: number;
  readonly left: number;
  readonly height: number;

  constructor(
    pages: readonly Size[],
    readonly cellWidth: number,
    availableWidth: number,
  ) {
    this.count = pages.length;
    this.columns = Math.max(Math.floor((availableWidth - gap) / (cellWidth + gap)), 1);
    // As tall as the tallest page needs; a page like a till receipt must not stretch all others.
    const tallest = pages.reduce((most, { width, height }) => Math.max(most, height / width), 0);
    this.pictureHeight = Math.round(cellWidth * Math.min(tallest || 1, 1.42));
    this.rowHeight = this.pictureHeight + labelHeight + gap;
    this.left = (availableWidth - this.columns * (cellWidth + gap) + gap) / 2;
    this.height = Math.ceil(this.count / this.columns) * this.rowHeight + gap;
  }

  cell(index: number) {
    const column = index % this.columns;
    const row = Math.floor(index / this.columns);
    return { left: this.left + column * (this.cellWidth + gap), top: gap + row * this.rowHeight };
  }

  /** The first cell of the row at this height. */
  rowStart(y: number) {
    return Math.max(Math.floor((y - gap) / this.rowHeight), 0) * this.columns;
  }

  /** The place between two cells that is nearest to a point: 0 is before the first cell. */
  gapAt(x: number, y: number) {
    if (this.columns === 1)
      return clamp(Math.round((y - gap / 2) / this.rowHeight), 0, this.count);
    const column = Math.round((x - this.left + gap / 2) / (this.cellWidth + gap));
    return clamp(this.rowStart(y) + clamp(column, 0, this.columns), 0, this.count);
  }

  /** Where a line stands that marks the place between two cells. */
  marker(place: number) {
    if (this.columns === 1)
      return { left: this.left, top: this.cell(place).top - gap / 2 - 1, width: this.cellWidth, height: 3 };
    // After the last cell of a row rather than before the first of the next.
    const { left, top } = place === 0 ? this.cell(0) : this.cell(place - 1);
    const x = place === 0 ? left - gap / 2 : left + this.cellWidth + gap / 2;
    return { left: x - 1.5, top, width: 3, height: this.pictureHeight };
  }
}
