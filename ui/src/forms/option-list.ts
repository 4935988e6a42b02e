import { newElement } from '../widgets/element';

/** In milliseconds: letters typed so closely belong to one word. */
const typingPause = 800;

let lastNumber = 0;

/** On many keyboards "z" stands for "ž" as well. */
const plain = (letter = '') => (letter === 'đ' ? 'd' : letter.normalize('NFD')[0]);

/** Options to choose from by pointer, arrows and typing; the keys come from whatever has the focus. */
export class OptionList {
  readonly element = newElement('div', { role: 'listbox' });
  #options: HTMLElement[];
  #chosen = new Set<number>();
  /** Where the keys are, and where a stretch with Shift begins. */
  #at = -1;
  #start = 0;
  #typed = '';
  #typedTime = 0;

  constructor(
    private labels: readonly string[],
    private isMultiple: boolean,
    private changed: (isPressed: boolean) => void,
  ) {
    this.element.ariaMultiSelectable = String(isMultiple);
    const id = `options-${++lastNumber}`;
    this.element.id = id;
    this.#options = labels.map((label, index) => {
      const place = { role: 'option', id: `${id}-${index}`, ariaSelected: 'false' };
      return newElement('div', { ...place, textContent: label });
    });
    this.element.append(...this.#options);
    this.element.addEventListener('pointerdown', (event) => {
      const pressed = (event.target as Element).closest<HTMLElement>('[role=option]');
      if (event.button === 0 && pressed) this.press(this.#options.indexOf(pressed), event);
    });
  }

  get chosen() {
    return [...this.#chosen].sort((a, b) => a - b);
  }

  set chosen(indices: readonly number[]) {
    const chosen = new Set(indices.filter((index) => index < this.labels.length));
    // The keys stay where they are.
    if (this.#chosen.size === chosen.size && indices.every((index) => this.#chosen.has(index))) return;
    this.#chosen = chosen;
    this.#at = this.#start = this.chosen[0] ?? -1;
    this.#show();
  }

  /** Where the keys are. */
  get active() {
    return this.#at;
  }

  /** Of that option, for `aria-activedescendant`. */
  get activeId() {
    return this.#options[this.#at]?.id ?? '';
  }

  press(index: number, { ctrlKey, shiftKey }: { ctrlKey: boolean; shiftKey: boolean }) {
    this.#go(index, ctrlKey, shiftKey, true);
  }

  /** Answers whether the key was for the list. */
  handle(event: KeyboardEvent) {
    const { key, ctrlKey, shiftKey, altKey } = event;
    if (altKey) return false;
    const last = this.labels.length - 1;
    const screen = 8;
    const target = {
      ArrowDown: Math.min(this.#at + 1, last),
      ArrowUp: Math.max(this.#at - 1, 0),
      PageDown: Math.min(this.#at + screen, last),
      PageUp: Math.max(this.#at - screen, 0),
      Home: 0,
      End: last,
    }[key];
    if (target !== undefined) {
      if (last < 0) return true;
      // With Ctrl the keys move, and Space chooses.
      if (ctrlKey && this.isMultiple && !shiftKey) {
        this.#at = this.#start = target;
        this.#show();
      } else this.#go(target, false, shiftKey, false);
      return true;
    }
    if (key === ' ' && this.isMultiple && this.#at >= 0 && !this.#isTyping) {
      this.#go(this.#at, true, false, false);
      return true;
    }
    const isNone = key === 'Delete' || key === 'Backspace';
    if (isNone || (ctrlKey && key.toLowerCase() === 'a' && this.isMultiple)) {
      this.#chosen = new Set(isNone ? [] : this.labels.keys());
      this.#show();
      this.changed(false);
      return true;
    }
    return key.length === 1 && !ctrlKey && this.#find(key);
  }

  get #isTyping() {
    return this.#typed !== '' && performance.now() - this.#typedTime < typingPause;
  }

  /** The same letter again leads to the next option that begins with it. */
  #find(letter: string) {
    this.#typed = this.#isTyping ? this.#typed + letter : letter;
    this.#typedTime = performance.now();
    const isSame = [...this.#typed].every((other) => other === letter);
    this.lead(isSame ? letter : this.#typed, isSame ? this.#at + 1 : Math.max(this.#at, 0));
    return true;
  }

  /** To the next option that begins with these words. Answers whether there is one. */
  lead(words: string, from = 0) {
    const wanted = [...words.toLocaleLowerCase()];
    const order = [...this.labels.keys()].map((index) => (from + index) % this.labels.length);
    const found = order.find((index) => {
      const label = this.labels[index]!.toLocaleLowerCase();
      return wanted.every((letter, at) => letter === label[at] || letter === plain(label[at]));
    });
    if (found !== undefined) this.#go(found, false, false, false);
    return found !== undefined;
  }

  #go(index: number, adds: boolean, stretches: boolean, isPressed: boolean) {
    this.#at = index;
    if (this.isMultiple && stretches) {
      const [from, to] = [Math.min(this.#start, index), Math.max(this.#start, index)];
      this.#chosen = new Set(Array.from({ length: to - Math.max(from, 0) + 1 }, (_, at) => Math.max(from, 0) + at));
    } else {
      this.#start = index;
      if (!(this.isMultiple && adds)) this.#chosen = new Set([index]);
      else if (!this.#chosen.delete(index)) this.#chosen.add(index);
    }
    this.#show();
    this.changed(isPressed);
  }

  #show() {
    for (const [index, option] of this.#options.entries()) {
      option.ariaSelected = String(this.#chosen.has(index));
      option.classList.toggle('active', index === this.#at);
    }
    this.scrollToActive();
  }

  scrollToActive() {
    const option = this.#options[this.#at];
    if (!option || !this.element.clientHeight) return;
    const { offsetTop: top, offsetHeight: height } = option;
    const { scrollTop, clientHeight } = this.element;
    if (top < scrollTop) this.element.scrollTop = top;
    else if (top + height > scrollTop + clientHeight) {
      // One that is higher than the list begins at its top.
      this.element.scrollTop = Math.min(top, top + height - clientHeight);
    }
  }
}
