import { effect, signal } from '@preact/signals';
import { isNear } from '../bridge/boxes';
import { type RedactMark, type RedactionObstacle, listRedactMarks } from '../bridge/redaction';
import { contentReading } from '../documents/content-reading';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument, Page } from '../documents/open-document';
import { whyNotChanged } from '../signatures/signed';
import { type Rect, wholePage } from '../viewer/places';
import { type Thing, ThingSelection } from '../viewer/thing-selection';
import { attempt, notify } from '../widgets/notices';
import { showTool } from '../workspace/use-tool';
import type { MarkChange, MarkedArea } from './mark-changes';
import { text } from './texts';

const readingOf = contentReading(listRedactMarks);

export interface PlacedMark extends Thing<string> {
  /** Made by this program: others are applied too, but cannot be deleted here. */
  isOwn: boolean;
}

/** Crosses the edge of a mark, so that nothing can be blacked out. */
export type Obstacle = Omit<RedactionObstacle, 'page'> & {
  page: Page;
  /** The `id` of one that is no part of the file yet. */
  drawing?: number;
};

/** What has come of the last try to black out what is marked. */
export type Outcome =
  | {
      kind: 'done';
      places: number;
      pages: number;
      /** States of the document: undoing leads to the first, redoing to the second. */
      before: number;
      after: number;
      unsearched: readonly string[];
      /** The title and the like that still hold some of the words, until they were removed. */
      properties: readonly string[];
      withoutProperties?: number;
    }
  | {
      kind: 'refused';
      failure: unknown;
      obstacles: readonly Obstacle[];
      pages: readonly number[];
      /** Names of attached files, where these are the reason. */
      unsearched: readonly string[];
    };

/** In fractions of the page: less sticks out of a mark only by rounding. */
const slack = 0.0005;

export const holds = (outer: Rect, inner: Rect) =>
  inner.x >= outer.x - slack &&
  inner.y >= outer.y - slack &&
  inner.x + inner.width <= outer.x + outer.width + slack &&
  inner.y + inner.height <= outer.y + outer.height + slack;

/** So many places have marks, when these lines belong to one each. */
export function countPlaces(
  marks: readonly { page: Pick<Page, 'id'>; rect: Rect }[],
  places: readonly (readonly MarkedArea[])[],
) {
  const isMarked = (line: MarkedArea) =>
    marks.some(({ page, rect }) => page.id === line.page && isNear(rect, line.rect));
  return places.reduce(
    (count, lines) => count - Math.max(lines.filter(isMarked).length - 1, 0),
    marks.length,
  );
}

/** The redaction marks of a document on its pages, in their order. */
class Marks {
  /** None until they are known. */
  readonly all = signal<readonly PlacedMark[] | undefined>(undefined);
  readonly failure;
  /** Until marks are added or deleted. */
  readonly outcome = signal<Outcome | undefined>(undefined);
  /** What was blacked out last. The pictures of its pages show the old words for a moment. */
  readonly blackened = signal<readonly { page: Page; rect: Rect }[]>([]);
  readonly selection;
  /** What goes over several lines has a mark on each, and is one place to people. By the first. */
  #places = new Map<string, readonly MarkedArea[]>();

  constructor(private document: OpenDocument) {
    const reading = readingOf(document);
    this.failure = reading.failure;
    this.selection = new ThingSelection<string>({
      all: () => this.all.value ?? [],
      label: () => text().mark,
      open: () => showTool('redact'),
      delete: (keys) => this.remove(this.#named(keys)),
    });
    effect(() => this.#place(reading.value.value));
    effect(() => this.#place(document.marks.told.value));
  }

  countPlaces(marks: readonly PlacedMark[] = this.all.value ?? []) {
    return countPlaces(marks, [...this.#places.values()]);
  }

  /** The areas of each place: its lines. One step to undo. */
  addPlaces(places: readonly (readonly MarkedArea[])[]) {
    for (const lines of places) if (lines.length > 1) this.#places.set(JSON.stringify(lines[0]), lines);
    return this.add(places.flat());
  }

  /** One step to undo. What is marked already stays as it is. */
  async add(areas: readonly MarkedArea[]) {
    const known = this.all.peek() ?? [];
    const added = areas.filter(
      ({ page, rect }) => !known.some((mark) => mark.page.id === page && holds(mark.rect, rect)),
    );
    if (added.length > 0) await this.#change({ added, removed: [] });
    else if (areas.length > 0) notify(text().isMarked);
  }

  remove(marks: readonly PlacedMark[]) {
    return attempt(this, async () => {
      const removed = marks.filter(({ isOwn }) => isOwn).map(areaOf);
      if (removed.length < marks.length) notify(text().othersStay);
      if (removed.length > 0) await this.#change({ added: [], removed });
    });
  }

  async #change(change: MarkChange) {
    await this.document.changeMarks(change);
    this.outcome.value = undefined;
  }

  #named(keys: readonly string[]) {
    const wanted = new Set(keys);
    return this.all.peek()?.filter(({ key }) => wanted.has(key)) ?? [];
  }

  /** On the pages as they are now: they may have moved when the next answer comes. */
  #place(marks: readonly RedactMark[] | undefined) {
    if (!marks) return;
    const pages = this.document.pages.peek();
    const placed = marks.flatMap(({ id, page: number, rect, owned }): PlacedMark[] => {
      const page = pages[number];
      return page ? [{ key: id, page, rect, isOwn: owned }] : [];
    });
    const numbers = new Map(pages.map(({ id }, index) => [id, index]));
    const numberOf = ({ id }: Page) => numbers.get(id)!;
    this.all.value = placed.sort(
      (a, b) => numberOf(a.page) - numberOf(b.page) || a.rect.y - b.rect.y || a.rect.x - b.rect.x,
    );
    // Those that have gone would still be what the keys are for.
    const selected = this.selection.keys.peek();
    const left = placed.filter(({ key }) => selected.has(key));
    if (left.length < selected.size) this.selection.select(left.map(({ key }) => key));
  }
}

const areaOf = ({ page, rect }: PlacedMark): MarkedArea => ({ page: page.id, rect });

export const marksOf = ofDocument((document) => new Marks(document));

export const markPages = (document: OpenDocument, indices: readonly number[]) =>
  marksOf(document).add(
    indices.map((index) => ({ page: document.pages.peek()[index]!.id, rect: wholePage })),
  );

export const countPages = (marks: readonly { page: Page }[]) =>
  new Set(marks.map(({ page }) => page.id)).size;

export const mayMark = (document: OpenDocument | undefined): document is OpenDocument =>
  document !== undefined && whyNotChanged(document) === undefined;
