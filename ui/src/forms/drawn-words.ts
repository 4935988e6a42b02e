import type { TypedField } from '../bridge/forms';
import type { FieldBox } from './field-box';
import { FieldPicture } from './field-picture';

/** In points of the page. */
export const points = (count: number) => `calc(${count} * var(--point))`;

/** Turns the control the way the text in it is turned. Answers its width and height in points. */
export function turn({ control, placed }: FieldBox, quarterTurns: number): [number, number] {
  const { rect, page } = placed;
  const [across, down] = [rect.width * page.width, rect.height * page.height];
  const [width, height] = quarterTurns % 2 ? [down, across] : [across, down];
  control.style.width = points(width);
  control.style.height = points(height);
  control.style.transform = `translate(-50%, -50%) rotate(${quarterTurns * 90}deg)`;
  return [width, height];
}

/** In milliseconds: letters whose picture takes longer are shown as the web view has them. */
const longestWait = 100;

const families = {
  sans: "Helvetica, Arial, 'Liberation Sans', sans-serif",
  serif: "'Times New Roman', 'Liberation Serif', serif",
  mono: "'Courier New', 'Liberation Mono', monospace",
};

const pen = document.createElement('canvas').getContext('2d')!;

const patchOf = (value: string) => ({ kind: 'text', value }) as const;

/**
 * The words of a field that is in use, in its picture. The control into which they are typed lies above all
 * layers of the page, shows where the keyboard is, and its own letters as long as there is no picture with them.
 */
export class DrawnWords {
  #picture;
  #ground = '';
  #timer?: ReturnType<typeof setTimeout>;
  #last?: TypedField;

  constructor(
    private box: FieldBox,
    private words: () => string,
  ) {
    const { control } = box;
    this.#picture = new FieldPicture(box, () => patchOf(words()));
    // A click finds the letters where they are seen.
    control.addEventListener('pointerenter', () => void (this.words() && this.#draw()));
    control.addEventListener('focus', () => void this.#begin());
    control.addEventListener('blur', () => void this.#draw());
  }

  /** They are others now. */
  change() {
    // There may be more cells than before.
    if (this.#last && this.box.placed.field.comb) this.#fit(this.#last, this.words());
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      this.#showOwn();
    }, longestWait);
    void this.#draw();
  }

  async #begin() {
    // What stood there last may be out of date. The page shows the words until the picture comes.
    this.#picture.show();
    this.#picture.followZoom(() => void this.#draw());
    this.#ground = (await this.#picture.ask(patchOf('')))?.picture ?? '';
    if (this.box.element.classList.contains('is-ahead')) this.#showOwn();
  }

  async #draw() {
    const drawn = await this.#picture.draw();
    // What can't be drawn is typed in the letters of the web view.
    if (!drawn) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#last = drawn;
    const isWhole = this.#fit(drawn, this.words());
    // What is too long moves with the keyboard.
    if (this.box.isInUse && !isWhole) return this.#showOwn();
    this.#picture.show(drawn.picture);
    this.box.element.classList.remove('is-ahead');
  }

  #showOwn() {
    this.box.element.classList.add('is-ahead');
    if (this.#ground) this.#picture.show(this.#ground);
  }

  /** Sets the control's letters where those of the picture are. Answers whether the picture can stand for them. */
  #fit(drawn: TypedField, words: string) {
    const { control, element, placed } = this.box;
    const { page, field } = placed;
    const { quarterTurns, border, size, lineHeight } = drawn;
    element.style.setProperty('--border', points(border));
    // Other lines stand in the same place however long they get.
    const air = field.alignment === 0 ? drawn.left : border + Math.max(border, 1);
    const [width, height] = turn(this.box, quarterTurns);
    const look = `${drawn.isItalic ? 'italic' : ''} ${drawn.isBold ? 'bold' : ''}`;
    // Letters of a small size are wider or narrower than large ones made smaller.
    const pixels = this.box.view.element.offsetWidth / page.width;
    pen.font = `${look} ${size * pixels}px ${families[drawn.typeface]}`;
    const line = words.split('\n', 1)[0]!;
    const own = pen.measureText(field.password ? '•'.repeat(words.length) : line);
    const { style } = control;
    style.font = `${look} ${points(size)} / ${lineHeight} ${families[drawn.typeface]}`;
    style.letterSpacing = points((drawn.width - own.width / pixels) / Math.max(line.length, 1));
    // Where the web view has the middle of a line.
    const middle = drawn.baseline - (own.fontBoundingBoxAscent - own.fontBoundingBoxDescent) / 2 / pixels;
    if (control instanceof HTMLTextAreaElement) {
      // The web view has lines of whole pixels only: they are set so, and shown a little larger or smaller.
      const whole = Math.max(Math.round(size * lineHeight * pixels), 1);
      const scale = (size * lineHeight * pixels) / whole;
      const set = (length: number) => points(length / scale);
      style.fontSize = set(size);
      style.lineHeight = points((whole + 0.01) / pixels);
      style.width = set(width);
      style.height = set(height);
      style.transform += ` scale(${scale})`;
      const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = own;
      const baseline = Math.floor((whole - above - below) / 2) + above;
      style.padding = `${set(Math.max(drawn.baseline - (baseline * scale) / pixels, 0))} ${set(air)} 0`;
      // Lines that are too long may end elsewhere in the web view.
      if (drawn.isBroken) style.letterSpacing = '0';
      style.whiteSpace = drawn.isBroken ? '' : 'pre';
      return !drawn.isBroken && control.scrollHeight <= control.clientHeight;
    }
    const shift = 2 * middle - height;
    style.padding = `${points(Math.max(shift, 0))} ${points(air)} ${points(Math.max(-shift, 0))}`;
    if (field.comb && field.maxLen) this.#spread(width, drawn, Math.max(field.maxLen, words.length));
    // The arrow of a list gives way to letters that need its room.
    element.classList.toggle('is-full', field.alignment > 0 || drawn.width + 2 * air + 13 > width);
    return drawn.width <= width;
  }

  /** Letters of one width can be typed one into each cell. */
  #spread(width: number, { border, size }: TypedField, cells: number) {
    const { style } = this.box.control;
    const cell = points((width - 2 * border) / cells);
    style.fontFamily = 'monospace';
    style.fontSize = points(Math.min(size, (width / cells) * 1.6));
    style.letterSpacing = `calc(${cell} - 1ch)`;
    style.paddingInline = `calc(${points(border)} + (${cell} - 1ch) / 2) 0`;
  }
}
