/**
 * What is typed into a single line, as it will be drawn. The web view would cut off what stands out of the
 * line, such as accents: so the letters of the control itself are transparent, and these lie over it.
 */
export class TypedWords {
  readonly element = document.createElement('span');

  constructor(private control: HTMLInputElement) {
    this.element.className = 'field-words';
    this.element.ariaHidden = 'true';
    control.addEventListener('scroll', () => this.#followScrolling());
  }

  /** Once the control is set. */
  show() {
    const { element, control } = this;
    element.textContent = control.value;
    element.style.cssText = control.style.cssText;
    // Lines begin on whole pixels, the last one before their place.
    element.style.lineHeight = `calc(${control.style.height} + 1px)`;
    this.#followScrolling();
  }

  /** The same with each letter in the middle of its cell. */
  showInCells(fontFamily: string, fontSize: string) {
    this.show();
    const letters = [...this.control.value].map((letter) => {
      const cell = document.createElement('span');
      cell.textContent = letter;
      return cell;
    });
    this.element.replaceChildren(...letters);
    Object.assign(this.element.style, { fontFamily, fontSize, letterSpacing: '0', paddingLeft: '0' });
  }

  #followScrolling() {
    this.element.style.textIndent = `${-this.control.scrollLeft}px`;
  }
}
