import { computed, effect, signal } from '@preact/signals';
import { type OcrCorrection, type Suspect, applyOcrCorrections } from '../../bridge/ocr';
import { type OpenDocument, type Page, changedPage } from '../../documents/open-document';
import { LineMarks } from '../../text/line-marks';
import { addPageLayer } from '../../viewer/layers';
import { type Rect, holdsPoint } from '../../viewer/places';
import { showPlace } from '../../viewer/viewer-view';
import { attempt } from '../../widgets/notices';
import { text } from './texts';
import '../../search/search.css';

export interface DoubtfulWord {
  id: string;
  /** As it was when the word was recognised or last corrected. */
  page: Page;
  rect: Rect;
  /** As the document has it; empty when it was taken away. */
  text: string;
  /** How it looks in the scan, in Base64; there may be none. */
  picture: string;
}

/** No document has so many. */
export const noPage = 65535;
/** The name of what is typed, among the texts that saving takes over. */
const typedName = 'doubtful-words';

/** The words of a recognition that may be wrong, and what people make of them. */
export class DoubtfulWords {
  readonly all = signal<readonly DoubtfulWord[]>([]);
  readonly present = signal(0);
  readonly accepted = signal<ReadonlySet<string>>(new Set());
  readonly typed = signal<ReadonlyMap<string, string>>(new Map());
  /** Those that nobody has looked at yet. */
  readonly left = computed(() =>
    this.all.value.filter(({ id }) => !this.accepted.value.has(id) && !this.typed.value.has(id)),
  );
  /** Not when pages were changed in another way, or the recognition was undone. */
  readonly fit = computed(() => {
    const looks = new Set(this.document.pages.value.map(({ look }) => look));
    return this.all.value.every(({ page }) => looks.has(page.look));
  });

  constructor(
    readonly document: OpenDocument,
    suspects: readonly Suspect[],
    /** Gets the pages that are others now, by their `id`. */
    private corrected: (pages: ReadonlyMap<number, Page>) => void,
    /** The pages became editable: each word takes the place of its picture once it is checked. */
    private isEditable = false,
  ) {
    const pages = document.pages.peek();
    this.all.value = suspects.map(({ id, page, bbox: { x, y, w, h }, text, snippetPng }) => ({
      id,
      page: pages[page]!,
      rect: { x, y, width: w, height: h },
      text,
      picture: snippetPng,
    }));
  }

  goOn() {
    const [next] = this.left.peek();
    this.goTo(next ? this.all.peek().indexOf(next) : 0);
  }

  goTo(index: number) {
    const word = this.all.peek()[index];
    if (!word) return;
    this.present.value = index;
    showPlace(this.document, word);
  }

  accept(word: DoubtfulWord) {
    const isNew = !this.accepted.peek().has(word.id) && !this.typed.peek().has(word.id);
    if (this.isEditable && isNew && word.text) this.#setTyped(word, word.text);
    this.#checked(word);
  }

  #checked({ id }: DoubtfulWord) {
    this.accepted.value = new Set([...this.accepted.peek(), id]);
  }

  /** Reaches the document with all others, when the list is left or the document saved. */
  type(word: DoubtfulWord, text: string) {
    this.#setTyped(word, text.trim() === word.text ? undefined : text.trim());
  }

  #setTyped({ id }: DoubtfulWord, text: string | undefined) {
    const typed = new Map(this.typed.peek());
    if (text === undefined) typed.delete(id);
    else typed.set(id, text);
    this.typed.value = typed;
    this.#countTyped();
  }

  #countTyped() {
    const { typed: texts } = this.document;
    if (this.typed.peek().size === 0) texts.forget(typedName);
    else texts.set(typedName, '', () => attempt(this, () => this.#takeTyped()));
  }

  /** What the document has not taken stays typed, unless it was typed anew meanwhile. */
  async #takeTyped() {
    const typed = this.typed.peek();
    this.typed.value = new Map();
    let refused: readonly DoubtfulWord[] = this.all.peek().filter(({ id }) => typed.has(id));
    try {
      refused = await this.#correct(refused, typed);
    } finally {
      // On pages that have changed since, there is nothing left to correct: the message tells the words.
      if (refused.length > 0 && this.fit.peek()) {
        const left = refused.map(({ id }) => [id, typed.get(id)!] as const);
        this.typed.value = new Map([...left, ...this.typed.peek()]);
        this.#countTyped();
      }
    }
    if (refused.length === 0) return;
    throw text().notCorrected(refused.map((word) => [word.text, typed.get(word.id)!]));
  }

  /** Somebody has corrected a word on the page itself, one of these or another. */
  follow(page: Page, { x, y, width, height }: Rect, text: string) {
    const isIt = (rect: Rect) => holdsPoint(rect, x + width / 2, y + height / 2);
    this.all.value = this.all.peek().map((word) => {
      if (word.page.id !== page.id) return word;
      if (!isIt(word.rect)) return { ...word, page };
      this.#checked(word);
      return { ...word, page, text };
    });
  }

  takeOver = () => this.document.typed.takeOver(typedName);

  /** One request and one step to undo. Answers the words that could not be corrected. */
  async #correct(words: readonly DoubtfulWord[], typed: ReadonlyMap<string, string>) {
    const { document } = this;
    const changed = new Set(words.map(({ page }) => page.id));
    let refused: readonly number[] = [];
    await document.change(
      async () => {
        const places = new Map(document.pages.peek().map(({ look }, index) => [look, index]));
        const corrections = words.map(({ id, page, rect: { x, y, width: w, height: h } }) => ({
          // The command refuses a page that has changed, as one that is not there.
          page: places.get(page.look) ?? noPage,
          bbox: { x, y, w, h },
          newText: typed.get(id)!,
        }));
        const corrected = await correctWhatCanBe(document.id, corrections);
        refused = corrected.refused;
        return corrected.answer;
      },
      (pages) => pages.map((page) => (changed.has(page.id) ? changedPage(page) : page)),
    );
    const present = document.pages.peek().filter(({ id }) => changed.has(id));
    const pages = new Map(present.map((page) => [page.id, page]));
    this.corrected(pages);
    const isRefused = (word: DoubtfulWord) => refused.some((index) => words[index]!.id === word.id);
    this.all.value = this.all.peek().map((word) => ({
      ...word,
      page: pages.get(word.page.id) ?? word.page,
      text: (isRefused(word) ? undefined : typed.get(word.id)) ?? word.text,
    }));
    for (const word of words) if (!isRefused(word)) this.#checked(word);
    return words.filter(isRefused);
  }
}

/** A word that is not found again must not take the others with it. `refused` tells their places. */
async function correctWhatCanBe(documentId: string, corrections: readonly OcrCorrection[]) {
  const refused: number[] = [];
  try {
    return { answer: await applyOcrCorrections(documentId, corrections), refused };
  } catch (failure) {
    let answer: Awaited<ReturnType<typeof applyOcrCorrections>> | undefined;
    for (const [index, correction] of corrections.entries()) {
      try {
        const next = await applyOcrCorrections(documentId, [correction]);
        answer?.undoSnapshot.release();
        answer = next;
      } catch {
        refused.push(index);
      }
    }
    if (!answer) throw failure;
    return { answer, refused };
  }
}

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
        const isHere = ({ page }: DoubtfulWord) => page.look === view.page.value.look;
        const word = words.all.value[words.present.value];
        others.show(words.all.value.filter(isHere).map(({ rect }) => rect));
        present.show(word && isHere(word) ? [word.rect] : []);
      });
    },
  });
}
