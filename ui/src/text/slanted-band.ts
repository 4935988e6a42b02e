import { type Rect, putAt } from '../viewer/places';

/** Letters are about so much narrower than high. */
const usualWidth = 0.65;

/**
 * Where words stand that run neither level nor upright, as those of a watermark do: the rectangle around
 * them would be most of the page, and takes clicks that are meant for what lies beside the words. Places
 * are fractions of the page; `shape` is its width divided by its height.
 */
export class SlantedBand {
  /** Along the words and across them, in heights of the page. */
  #from = { along: Infinity, across: Infinity };
  #to = { along: -Infinity, across: -Infinity };

  private constructor(
    letters: readonly Rect[],
    private shape: number,
    /** Clockwise, as the page is seen. */
    private angle: number,
  ) {
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    for (const letter of letters) {
      // The box around a slanted letter tells how high that is.
      const sides = letter.width * shape + letter.height;
      const half = sides / (Math.abs(cos) + Math.abs(sin)) / (1 + usualWidth) / 2;
      const { along, across } = this.#turned(letter.x + letter.width / 2, letter.y + letter.height / 2);
      this.#from = {
        along: Math.min(this.#from.along, along - half),
        across: Math.min(this.#from.across, across - half),
      };
      this.#to = {
        along: Math.max(this.#to.along, along + half),
        across: Math.max(this.#to.across, across + half),
      };
    }
  }

  /** None where the letters of a line stand level or upright, or are too few to tell. */
  static around(letters: readonly Rect[], line: readonly Rect[], shape: number): SlantedBand | undefined {
    const [first, last] = [line[0], line.at(-1)];
    if (!first || !last) return undefined;
    const right = (last.x + last.width / 2 - first.x - first.width / 2) * shape;
    const down = last.y + last.height / 2 - first.y - first.height / 2;
    const widest = Math.max(...line.map(({ width }) => width * shape));
    const highest = Math.max(...line.map(({ height }) => height));
    if (Math.abs(right) < widest || Math.abs(down) < highest) return undefined;
    return new SlantedBand(letters, shape, Math.atan2(down, right));
  }

  #turned(x: number, y: number) {
    const [cos, sin] = [Math.cos(this.angle), Math.sin(this.angle)];
    return { along: x * this.shape * cos + y * sin, across: y * cos - x * this.shape * sin };
  }

  /** How far a point is from the words, along them and across. */
  away(x: number, y: number) {
    const { along, across } = this.#turned(x, y);
    return {
      along: Math.max(this.#from.along - along, along - this.#to.along, 0),
      across: Math.max(this.#from.across - across, across - this.#to.across, 0),
    };
  }

  /** Whether the point is on the words, or no farther from them. */
  isWithin(reach: number, x: number, y: number) {
    const { along, across } = this.away(x, y);
    return Math.max(along, across) <= reach;
  }

  get thickness() {
    return this.#to.across - this.#from.across;
  }

  /** Makes an element cover the words, and nothing beside them. */
  cover(element: HTMLElement) {
    const [cos, sin] = [Math.cos(this.angle), Math.sin(this.angle)];
    const along = (this.#from.along + this.#to.along) / 2;
    const across = (this.#from.across + this.#to.across) / 2;
    const width = (this.#to.along - this.#from.along) / this.shape;
    const x = (along * cos - across * sin) / this.shape - width / 2;
    const y = along * sin + across * cos - this.thickness / 2;
    putAt(element, { x, y, width, height: this.thickness });
    element.style.transform = `rotate(${this.angle}rad)`;
  }
}
