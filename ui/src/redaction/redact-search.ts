import { batch, computed, effect, signal } from '@preact/signals';
import {
  type Pattern,
  type RedactSearchHit,
  type RedactSearchResult,
  type RedactSearchSpec,
  redactSearch,
} from '../bridge/redaction';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument, Page } from '../documents/open-document';
import type { Rect } from '../viewer/places';
import { notifyFailure } from '../widgets/notices';

export interface FoundPlace {
  key: string;
  page: Page;
  /** One for each line. */
  rects: readonly Rect[];
  before: string;
  found: string;
  after: string;
}

interface SearchFor {
  kind: 'words' | Pattern;
  /** One a line. */
  words: string;
  wholeWord: boolean;
  caseSensitive: boolean;
}

interface Results {
  places: readonly FoundPlace[];
  /** Numbers of the pages with words that a search can't read. */
  withoutText: readonly number[];
  /** Scans, of which only the words that were read rightly can be found. */
  recognized: readonly number[];
  /** Pages with text and pictures, in which there may be words as well. */
  withPictures: readonly number[];
  /** Those of the words that stand nowhere. */
  missing: readonly string[];
}

const nothing: SearchFor = { kind: 'words', words: '', wholeWord: false, caseSensitive: false };
/** In milliseconds: mostly there is more to be typed. */
const pause = 250;
/** Characters that a snippet has before the words, with a sign that it goes on. */
const context = 25;

function specOf({ kind, words, wholeWord, caseSensitive }: SearchFor): RedactSearchSpec | undefined {
  const phrases = words.split('\n').map((line) => line.trim()).filter(Boolean);
  if (kind === 'words' && phrases.length === 0) return undefined;
  const query: RedactSearchSpec['query'] =
    kind === 'words' ? { kind: 'phrases', value: phrases } : { kind: 'pattern', value: kind };
  return { query, wholeWord, caseSensitive };
}

/** The rectangles of a place follow each other, and make one entry. */
export function placesOf(hits: readonly RedactSearchHit[], pages: readonly Page[]): FoundPlace[] {
  const places: FoundPlace[] = [];
  for (const [index, { segment, segmentCount, id, page, snippet, matched }] of hits.entries()) {
    if (segment !== 0) continue;
    const start = Math.max(snippet.lastIndexOf(matched, context), 0);
    places.push({
      key: id,
      page: pages[page]!,
      rects: hits.slice(index, index + segmentCount).map(({ rect }) => rect),
      before: snippet.slice(0, start),
      found: matched,
      after: snippet.slice(start + matched.length),
    });
  }
  return places;
}

/** The numbers of the pages of these kinds. */
function pagesThatAre(kinds: RedactSearchResult['pages'], ...wanted: RedactSearchResult['pages']) {
  return kinds.flatMap((kind, index) => (wanted.includes(kind) ? [index] : []));
}

/** Searches a document for what is to be blacked out. */
export class RedactSearch {
  readonly wanted = signal(nothing);
  /** None while there is nothing to search for. */
  readonly results = signal<Results | undefined>(undefined);
  readonly isSearching = signal(false);
  /** Places without a tick. */
  readonly leftOut = signal<ReadonlySet<string>>(new Set());
  readonly chosen = signal<string | undefined>(undefined);
  readonly ticked = computed(
    () => this.results.value?.places.filter(({ key }) => !this.leftOut.value.has(key)) ?? [],
  );
  #asked = 0;

  constructor(private document: OpenDocument) {
    // Places change with every edit.
    effect(() => {
      void document.pages.value;
      void document.drawings.all.value;
      if (this.results.peek() || this.isSearching.peek()) this.#refresh().catch(notifyFailure);
    });
  }

  ask = (change: Partial<SearchFor>) => {
    this.wanted.value = { ...this.wanted.peek(), ...change };
    this.leftOut.value = new Set();
    this.#refresh().catch(notifyFailure);
  };

  tick(keys: readonly string[], isTicked: boolean) {
    const leftOut = new Set(this.leftOut.peek());
    for (const key of keys) {
      if (isTicked) leftOut.delete(key);
      else leftOut.add(key);
    }
    this.leftOut.value = leftOut;
  }

  /** Also what was searched for. */
  forget() {
    this.#asked++;
    batch(() => {
      this.wanted.value = nothing;
      this.results.value = this.chosen.value = undefined;
      this.leftOut.value = new Set();
      this.isSearching.value = false;
    });
  }

  async #refresh() {
    const asked = ++this.#asked;
    const isWanted = () => asked === this.#asked;
    const spec = specOf(this.wanted.peek());
    this.isSearching.value = spec !== undefined;
    if (!spec) return void (this.results.value = undefined);
    try {
      await new Promise((end) => setTimeout(end, pause));
      const results = await this.document.whatHolds(async (pages) => {
        const { hits, pages: kinds, withPictures, missing } = await redactSearch(this.document.id, spec);
        return {
          places: placesOf(hits, pages),
          withoutText: pagesThatAre(kinds, 'imageOnly', 'empty'),
          recognized: pagesThatAre(kinds, 'invisibleOcrOnly'),
          withPictures,
          missing,
        };
      }, isWanted);
      if (isWanted()) this.results.value = results;
    } catch (failure) {
      // Places of another search would look like the answer to this one.
      if (isWanted()) this.results.value = undefined;
      throw failure;
    } finally {
      if (isWanted()) this.isSearching.value = false;
    }
  }
}

export const redactSearchIn = ofDocument((document) => new RedactSearch(document));
