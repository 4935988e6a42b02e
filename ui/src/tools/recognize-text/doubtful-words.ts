import { batch, computed, effect, signal } from '@preact/signals';
import { applyOcrCorrections, doubtfulWords } from '../../bridge/ocr';
import { ofDocument } from '../../documents/of-document';
import { type OpenDocument, type Page, changedPage } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import { LineMarks } from '../../text/line-marks';
import { addPageLayer } from '../../viewer/layers';
import { type Rect, holdsPoint } from '../../viewer/places';
import { showPlace } from '../../viewer/viewer-view';
import { attempt } from '../../widgets/notices';
import '../../search/search.css';

/** Something that recognition has read on a scan. */
export interface ReadWord {
  /** The same as long as it stands in its place. */
  id: string;
  page: Page;
  rect: Rect;
  /** As the document has it; empty where nobody could read it. */
  text: string;
  /** In place of its ink, once it is checked. */
  becomesTyped?: boolean;
}

interface PresentWord {
  word: ReadWord;
  /** The ids of those before it in the list. */
  before?: ReadonlySet<string>;
  /** It is typed into where it stands, and not in the list. */
  isOnPage?: boolean;
}

/** The name of what is typed, among the texts that saving takes over. */
const typedName = 'doubtful-words';
/** No document has so many. */
const noPage = 65535;

export const idOf = (page: Page, { x, y }: Rect) => `${page.id} ${x} ${y}`;

/** What was read on the pages and nobody has checked yet, and what people make of it. */
export class DoubtfulWords {
  #found = signal<readonly ReadWord[]>([]);
  /** By the look of the page. */
  #known = new Map<number, readonly ReadWord[]>();
  /** By their ids: what they are to say once the list is left. */
  readonly typed = signal<ReadonlyMap<string, string>>(new Map());
  /** What is yet to be checked, where anything may be changed. */
  readonly left = computed(() =>
    whyNotChanged(this.document) ? [] : this.#found.value.filter(({ id }) => !this.typed.value.has(id)),
  );
  /** The one that somebody is at. */
  readonly present = signal<PresentWord | undefined>(undefined);
  /** The present one stays among them: whoever saves the document goes on typing. */
  readonly all = computed(() => {
    const found = this.#found.value;
    const { word, before = new Set() } = this.present.value ?? {};
    const page = this.document.pages.value.find(({ id }) => id === word?.page.id);
    if (!word || !page || found.some(({ id }) => id === word.id)) return found;
    return found.toSpliced(found.filter(({ id }) => before.has(id)).length, 0, { ...word, page });
  });

  constructor(readonly document: OpenDocument) {
    effect(() => {
      // Whoever needs a page that cannot be read tells of it.
      this.#read(document.pages.value).catch(() => {});
    });
  }

  async #read(pages: readonly Page[]) {
    const version = this.document.contentVersion;
    // When a change has ended, the pages are told anew.
    if (version === undefined) return;
    const unknown = pages.flatMap(({ look }, index) => (this.#known.has(look) ? [] : [index]));
    const found = unknown.length > 0 ? await doubtfulWords(this.document.id, { pages: unknown }) : [];
    if (this.document.contentVersion !== version) return;
    for (const index of unknown) {
      const page = pages[index]!;
      const words = found.filter((word) => word.page === index);
      this.#known.set(
        page.look,
        words.map((word) => ({ ...word, page, id: idOf(page, word.rect) })),
      );
    }
    this.#found.value = pages.flatMap(({ look }) => this.#known.get(look)!);
  }

  goTo(word: ReadWord | undefined) {
    if (!word) return;
    const all = this.all.peek();
    const before = new Set(all.slice(0, all.indexOf(word)).map(({ id }) => id));
    this.present.value = { word, before };
    showPlace(this.document, word);
  }

  accept(word: ReadWord) {
    if (this.isLeft(word)) this.type(word, word.text);
  }

  isLeft = ({ id }: ReadWord) => this.left.value.some((word) => word.id === id);

  /** Reaches the document with all others, when the list is left or the document saved. */
  type({ id }: ReadWord, text: string) {
    this.typed.value = new Map(this.typed.peek()).set(id, text.trim());
    this.#keepTyped();
  }

  #keepTyped() {
    this.document.typed.set(typedName, '', () => attempt(this, () => this.#takeTyped()));
  }

  async #takeTyped() {
    const taken = this.typed.peek();
    const words = this.all.peek().filter(({ id }) => taken.has(id));
    try {
      if (words.length > 0) await this.#correct(words, taken);
    } catch (failure) {
      this.#keepTyped();
      throw failure;
    }
    batch(() => {
      this.#found.value = this.#found.peek().filter(({ id }) => !taken.has(id));
      // Something may have been typed meanwhile.
      const left = [...this.typed.peek()].filter(([id, text]) => taken.get(id) !== text);
      this.typed.value = new Map(left);
    });
  }

  /** One request and one step to undo. An empty text takes its word away. */
  #correct(words: readonly ReadWord[], typed: ReadonlyMap<string, string>) {
    const { document } = this;
    const changed = new Set(words.map(({ page }) => page.id));
    return document.change(
      () => {
        // The command refuses a page that has changed, as one that is not there.
        const places = new Map(document.pages.peek().map(({ look }, index) => [look, index]));
        const corrections = words.map(({ id, page, rect }) => ({
          page: places.get(page.look) ?? noPage,
          rect,
          newText: typed.get(id)!,
        }));
        return applyOcrCorrections(document.id, corrections);
      },
      (pages) => pages.map((page) => (changed.has(page.id) ? changedPage(page) : page)),
    );
  }

  /** `field` is what has lost the focus. What the document has not taken stays to be typed into. */
  async leave(field?: Element | null) {
    const former = this.present.peek();
    const isTaken = await this.document.typed.takeOver(typedName);
    if (!isTaken || this.present.peek() !== former) return;
    // Whoever only turns to another window comes back to the same word.
    if (!field?.contains(document.activeElement)) this.present.value = undefined;
  }

  at({ id }: Page, x: number, y: number) {
    return this.#found.peek().find(({ page, rect }) => page.id === id && holdsPoint(rect, x, y));
  }
}

export const doubtfulWordsIn = ofDocument((document) => new DoubtfulWords(document));

/** Marks the words on the pages. Answers how to take that away. */
export function markWords(words: DoubtfulWords) {
  return addPageLayer({
    kind: 'highlights',
    show(view) {
      if (view.document !== words.document) return;
      const others = new LineMarks('found-text');
      const present = new LineMarks('present-text');
      view.element.append(others.element, present.element);
      return effect(() => {
        const isHere = ({ page }: ReadWord) => page.look === view.page.value.look;
        const word = words.present.value?.word;
        others.show(words.all.value.filter(isHere).map(({ rect }) => rect));
        present.show(word?.page.id === view.page.value.id ? [word.rect] : []);
      });
    },
  });
}
