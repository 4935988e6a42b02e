import { batch, computed, effect, signal } from '@preact/signals';
import { type TextQuery, findText } from '../bridge/text';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument, Page } from '../documents/open-document';
import { type Drawing, asInputs } from '../drawings/drawings';
import { textOf } from '../text/page-texts';
import { selectAsIs, selectedText, wordsOf } from '../text/text-selection';
import { currentViewer } from '../viewer/viewer-view';
import { notifyFailure } from '../widgets/notices';
import { Results, type Start } from './results';

/** In milliseconds. The first letters stand everywhere, and mostly there are more to come. */
const pauseAfter = (words: string) => (words.length < 3 ? 250 : 60);
const longestSelection = 100;

const delay = (milliseconds: number) => new Promise((end) => setTimeout(end, milliseconds));

/** The search in one document. */
export class Search {
  readonly isOpen = signal(false);
  /** Whether the field for other words is there too. */
  readonly isReplacing = signal(false);
  readonly query = signal<TextQuery>({ words: '', matchCase: false, wholeWord: false });
  readonly replacement = signal('');
  /** Those of the last query, until the next ones come. */
  readonly results = signal<Results | undefined>(undefined);
  /** Which of the matches is looked at. */
  readonly index = signal(0);
  readonly present = computed(() => this.results.value?.match(this.index.value));
  /** The last step has led around this end of the document. */
  readonly passed = signal<'start' | 'end' | undefined>(undefined);
  readonly isWithoutText = signal(false);
  /** Then it is no failure that nothing is found any more. */
  readonly hasReplaced = signal(false);
  /** The field that has the focus now; another object whenever it was asked for. */
  readonly focused = signal<{ field: 'words' | 'replacement' }>({ field: 'words' });

  #start: Start = { page: 0, y: 0 };
  #asked = 0;
  #work: Promise<unknown> = Promise.resolve();

  /** What people had drawn when it was last searched. */
  #drawn: readonly Drawing[] = [];

  constructor(readonly document: OpenDocument) {
    // Places change with every edit, and are back when it is undone.
    effect(() => {
      const isSame = this.results.peek()?.pages === document.pages.value && this.#drawn === document.drawings.all.value;
      if (!this.isOpen.value || !this.results.peek() || isSame) return;
      this.refresh((results) => results.from(this.#start), pauseAfter('')).catch(notifyFailure);
    });
  }

  /** Begins with the selected words, if there are any. */
  async open(field: 'words' | 'replacement' = 'words') {
    const { page, y } = this.document.place;
    if (!this.isOpen.peek()) this.#start = { page, y };
    this.isOpen.value = true;
    this.hasReplaced.value = false;
    if (field === 'replacement') this.isReplacing.value = true;
    // Other words are of no use before there are some to search for.
    this.focused.value = { field: this.query.peek().words === '' ? 'words' : field };
    const selected = selectedText.peek();
    if (selected?.document !== this.document || selected.start.page !== selected.end.page) return;
    const words = await wordsOf(selected);
    if (words && words.length <= longestSelection && !/[\n\t]/.test(words)) {
      this.ask({ words });
      this.focused.value = { field };
    }
  }

  /** With the cursor where people go on typing. */
  switchReplacing() {
    this.isReplacing.value = !this.isReplacing.peek();
    const isNext = this.isReplacing.peek() && this.query.peek().words !== '';
    this.focused.value = { field: isNext ? 'replacement' : 'words' };
  }

  /** The key for the next place: when the search was closed, it goes on from where it was. */
  async goOn(direction: 1 | -1) {
    if (this.isOpen.peek()) return this.step(direction);
    const selected = selectedText.peek();
    if (!this.present.peek() || !selected?.isFound || selected.document !== this.document) return this.open();
    this.isOpen.value = true;
    this.focused.value = { field: 'words' };
    if (await this.refresh((results) => results.from(this.#start))) this.step(direction);
  }

  /** Leaves the place selected that was looked at. */
  async close() {
    this.isOpen.value = false;
    const match = this.present.peek();
    const page = match && this.results.peek()!.pages[match.page];
    const stretch = page && (await textOf(this.document, page))?.stretchOf(match);
    if (!stretch) return;
    const [start, end] = [stretch.start, stretch.end].map((place) => ({ page, place }));
    selectAsIs({ document: this.document, start: start!, end: end!, isBackwards: false, isFound: true });
  }

  /** Shows what is found while people type. */
  ask = (change: Partial<TextQuery>) => {
    this.query.value = { ...this.query.peek(), ...change };
    this.hasReplaced.value = false;
    const search = this.refresh((results) => results.from(this.#start), pauseAfter(this.query.peek().words));
    search.then((isShown) => isShown && this.#reveal(), notifyFailure);
  };

  /**
   * Searches once more; `choose` tells which match is looked at then. Answers false when a newer
   * question has come meanwhile: an old answer never replaces a newer one.
   */
  async refresh(choose: (results: Results) => number, pause = 0) {
    const asked = ++this.#asked;
    await delay(pause);
    const results = await this.#find(this.query.peek(), () => asked === this.#asked);
    if (asked !== this.#asked) return false;
    batch(() => {
      this.index.value = results ? choose(results) : 0;
      this.results.value = results;
    });
    this.passed.value = undefined;
    const isWithoutText = results?.count === 0 && !(await this.#hasText());
    if (asked === this.#asked) this.isWithoutText.value = isWithoutText;
    return true;
  }

  #find(query: TextQuery, isWanted: () => boolean) {
    const { id, drawings } = this.document;
    const find = async (pages: readonly Page[]) => {
      this.#drawn = drawings.all.peek();
      const typed = this.#drawn.filter(({ kind }) => kind === 'text');
      return new Results(query, await findText(id, query, asInputs(typed, pages)), pages);
    };
    return this.document.whatHolds(find, () => isWanted() && query.words !== '');
  }

  async #hasText() {
    for (const page of this.document.pages.peek()) {
      const text = await textOf(this.document, page);
      if (text && text.length > 0) return true;
    }
    return false;
  }

  /** One replacement after the other, each with what is found after the former one. */
  inTurn(work: () => Promise<unknown>) {
    this.#work = this.#work.then(work);
  }

  step(direction: 1 | -1) {
    const count = this.results.peek()?.count ?? 0;
    if (count === 0) return;
    const next = this.index.peek() + direction;
    this.goTo((next + count) % count);
    this.passed.value = next < 0 ? 'start' : next >= count ? 'end' : undefined;
  }

  goTo(index: number) {
    this.index.value = index;
    this.passed.value = undefined;
    this.#reveal();
  }

  #reveal() {
    const match = this.present.peek();
    if (!match) return;
    this.#start = { page: match.page, y: match.rect.y, match };
    currentViewer.peek()?.reveal(match.page, match.rect);
  }
}

export const searchIn = ofDocument((document) => new Search(document));
