/** Takes what people type while the place for it is still being opened. */
export class EarlyTyping {
  #field = document.createElement('textarea');

  constructor(onInput: () => void) {
    this.#field.className = 'early-typing';
    this.#field.ariaHidden = 'true';
    this.#field.addEventListener('input', onInput);
    document.body.append(this.#field);
    this.#field.focus({ preventScroll: true });
  }

  /** Answers what was typed; the focus is free for the place that it belongs to. */
  end() {
    this.#field.remove();
    return this.#field.value;
  }
}
