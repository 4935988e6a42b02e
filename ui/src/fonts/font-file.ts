/** In units of which the font has so many to its size; y grows upwards. */
interface Glyph {
  left: number;
  bottom: number;
  right: number;
  top: number;
  advance: number;
}

const blank = { left: 0, bottom: 0, right: 0, top: 0 };

/** Reads the letters' measures from a TrueType file: what the web view tells is not exact enough. */
export class FontFile {
  readonly unitsPerSize: number;
  #file: DataView;
  #tables = new Map<string, number>();
  /** First and last character, and the glyph of the first. */
  #ranges: (readonly [first: number, last: number, glyph: number])[] = [];

  constructor(bytes: ArrayBuffer) {
    const file = (this.#file = new DataView(bytes));
    for (let at = 12; at < 12 + 16 * file.getUint16(4); at += 16) {
      const tag = String.fromCharCode(...new Uint8Array(bytes, at, 4));
      this.#tables.set(tag, file.getUint32(at + 8));
    }
    this.unitsPerSize = file.getUint16(this.#table('head') + 18);
    this.#readRanges();
  }

  #table(tag: string) {
    return this.#tables.get(tag)!;
  }

  /** From the table that covers all of Unicode. */
  #readRanges() {
    const file = this.#file;
    const cmap = this.#table('cmap');
    const all = 12;
    for (let at = cmap + 4; at < cmap + 4 + 8 * file.getUint16(cmap + 2); at += 8) {
      const table = cmap + file.getUint32(at + 4);
      if (file.getUint16(table) !== all) continue;
      this.#ranges = Array.from({ length: file.getUint32(table + 12) }, (_, index) => {
        const range = table + 16 + 12 * index;
        return [file.getUint32(range), file.getUint32(range + 4), file.getUint32(range + 8)];
      });
    }
  }

  /** 0 for one that the font lacks. */
  #numberOf(character: string) {
    const code = character.codePointAt(0)!;
    const range = this.#ranges.find(([first, last]) => code >= first && code <= last);
    return range ? range[2] + code - range[0] : 0;
  }

  has(character: string) {
    return this.#numberOf(character) > 0;
  }

  glyph(character: string): Glyph {
    const file = this.#file;
    const number = this.#numberOf(character);
    const lastWithAdvance = file.getUint16(this.#table('hhea') + 34) - 1;
    const advance = file.getUint16(this.#table('hmtx') + 4 * Math.min(number, lastWithAdvance));
    const [start, end] = [this.#outlineAt(number), this.#outlineAt(number + 1)];
    if (start === end) return { ...blank, advance };
    const [left, bottom, right, top] = [2, 4, 6, 8].map((offset) => file.getInt16(start + offset));
    return { left: left!, bottom: bottom!, right: right!, top: top!, advance };
  }

  #outlineAt(glyph: number) {
    const hasLongPlaces = this.#file.getUint16(this.#table('head') + 50) === 1;
    const places = this.#table('loca');
    const place = hasLongPlaces
      ? this.#file.getUint32(places + 4 * glyph)
      : 2 * this.#file.getUint16(places + 2 * glyph);
    return this.#table('glyf') + place;
  }
}
