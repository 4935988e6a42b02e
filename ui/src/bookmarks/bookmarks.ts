import { effect, signal } from '@preact/signals';
import { listBookmarks, setBookmarks } from '../bridge/bookmarks';
import { contentReading } from '../documents/content-reading';
import type { OpenDocument } from '../documents/open-document';
import { attempt } from '../widgets/notices';
import { text } from './texts';
import { type Entry, toEntries, toNodes } from './tree';

const readingOf = contentReading(listBookmarks);

/** The bookmarks of a document as the panel shows them. */
export class Bookmarks {
  /** None until they are known. */
  readonly entries = signal<readonly Entry[] | undefined>(undefined);
  /** Those that show what is below them. */
  readonly open = signal<ReadonlySet<number>>(new Set());
  readonly selected = signal<number | undefined>(undefined);
  readonly failure;

  constructor(private document: OpenDocument) {
    const reading = readingOf(document);
    this.failure = reading.failure;
    effect(() => {
      const nodes = reading.value.value;
      if (nodes) this.entries.value = toEntries(nodes, this.entries.peek() ?? []);
    });
  }

  setOpen(id: number, isOpen: boolean) {
    const open = new Set(this.open.peek());
    if (isOpen) open.add(id);
    else open.delete(id);
    this.open.value = open;
  }

  /** Shows the change at once and makes it in the document, each in a step of its own. */
  change(changed: readonly Entry[]) {
    const { document } = this;
    const before = JSON.stringify(toNodes(this.entries.peek()!));
    this.entries.value = changed;
    return attempt(this, () =>
      document.change(
        async () => {
          // Pages that went meanwhile would leave entries that lead elsewhere.
          const present = JSON.stringify(await listBookmarks(document.id));
          if (present !== before) throw new Error(text().haveChanged);
          return setBookmarks(document.id, toNodes(changed));
        },
        (pages) => pages,
      ),
    );
  }
}

const known = new WeakMap<OpenDocument, Bookmarks>();

export function bookmarksOf(document: OpenDocument) {
  let bookmarks = known.get(document);
  if (!bookmarks) known.set(document, (bookmarks = new Bookmarks(document)));
  return bookmarks;
}
