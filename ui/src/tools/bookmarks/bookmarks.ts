import { batch, computed, effect, signal } from '@preact/signals';
import { listBookmarks, setBookmarks } from '../../bridge/bookmarks';
import { contentReading } from '../../documents/content-reading';
import { ofDocument } from '../../documents/of-document';
import type { OpenDocument } from '../../documents/open-document';
import { goToPage } from '../../viewer/viewer-view';
import { attempt } from '../../widgets/notices';
import { text } from './texts';
import * as tree from './tree';
import type { Entry, Row, Spot } from './tree';

const readingOf = contentReading(listBookmarks);

/** Names the title that is being typed among the texts of the document. */
const typedName = 'bookmark';

/** The bookmarks of a document as the panel shows them. */
export class Bookmarks {
  /** None until they are known. */
  readonly entries = signal<readonly Entry[] | undefined>(undefined);
  readonly failure;
  /** Those that show what is below them. */
  readonly open = signal<ReadonlySet<number>>(new Set());
  /** Whose title is being typed. */
  readonly edited = computed(() => this.#added.value?.entry.id ?? this.#renamed.value);
  readonly rows = computed(() => {
    const entries = this.entries.value ?? [];
    const added = this.#added.value;
    return tree.rowsOf(added ? tree.insert(entries, added.entry, added.spot) : entries, this.open.value);
  });
  readonly selected = computed(() =>
    this.rows.value.find(({ entry }) => entry.id === this.#selected.value),
  );

  #selected = signal<number | undefined>(undefined);
  /** Not among the entries until its title is entered. */
  #added = signal<{ entry: Entry; spot: Spot } | undefined>(undefined);
  #renamed = signal<number | undefined>(undefined);

  constructor(private document: OpenDocument) {
    const reading = readingOf(document);
    this.failure = reading.failure;
    effect(() => {
      const nodes = reading.value.value;
      if (nodes) this.entries.value = tree.toEntries(nodes, this.entries.peek() ?? []);
    });
  }

  select(row: Row | undefined) {
    this.#selected.value = row?.entry.id;
  }

  /** Goes where it leads. */
  follow(row: Row) {
    this.select(row);
    goToPage(this.document, row.entry.page);
  }

  setOpen({ id }: Entry, isOpen: boolean) {
    const open = new Set(this.open.peek());
    if (isOpen) open.add(id);
    else open.delete(id);
    this.open.value = open;
  }

  /** One for the present page, behind the selected one. Its title comes next. */
  add() {
    const page = this.document.currentPage.peek();
    const selected = this.selected.peek();
    const spot = selected
      ? { parent: selected.parent, index: selected.index + 1 }
      : { index: this.entries.peek()!.length };
    const entry = tree.newEntry(text().page(page + 1), page);
    this.#added.value = { entry, spot };
    this.#selected.value = entry.id;
    this.type(entry, entry.title);
  }

  rename({ entry }: Row) {
    this.#renamed.value = entry.id;
  }

  type(entry: Entry, title: string) {
    this.document.typed.set(typedName, title, () => this.#enterTitle(entry, title));
  }

  /** The title becomes part of the document. */
  leaveTitle() {
    void this.document.typed.takeOver(typedName);
    this.#endTyping();
  }

  /** Everything stays as it was. */
  giveUpTitle() {
    this.document.typed.forget(typedName);
    this.#endTyping();
  }

  #endTyping() {
    this.#added.value = undefined;
    this.#renamed.value = undefined;
  }

  /** Whoever saves the document goes on typing. */
  #enterTitle({ id, title: former }: Entry, typed: string) {
    const added = this.#added.peek();
    const title = typed.trim();
    const entries = this.entries.peek()!;
    if (!title || (!added && title === former)) return Promise.resolve();
    return batch(() => {
      this.#added.value = undefined;
      this.#renamed.value = id;
      return this.#change(
        added ? tree.insert(entries, { ...added.entry, title }, added.spot) : tree.rename(entries, id, title),
      );
    });
  }

  remove(row: Row) {
    const rows = this.rows.peek();
    const at = rows.indexOf(row);
    this.select(rows.slice(at + 1).find(({ level }) => level <= row.level) ?? rows[at - 1]);
    void this.#change(tree.remove(this.entries.peek()!, row.entry.id));
  }

  move(row: Row, spot: Spot) {
    const moved = tree.move(this.entries.peek()!, row, spot);
    if (!moved) return;
    const parent = this.rows.peek().find(({ entry }) => entry.id === spot.parent);
    if (parent) this.setOpen(parent.entry, true);
    void this.#change(moved);
  }

  /** Shows the change at once and makes it in the document, each in a step of its own. */
  #change(changed: readonly Entry[]) {
    const { document } = this;
    const before = JSON.stringify(tree.toNodes(this.entries.peek()!));
    this.entries.value = changed;
    const run = async () => {
      // Pages that went meanwhile would leave entries that lead elsewhere.
      const present = JSON.stringify(await listBookmarks(document.id));
      if (present !== before) throw new Error(text().haveChanged);
      return setBookmarks(document.id, { bookmarks: tree.toNodes(changed) });
    };
    return attempt(this, () => document.change(run, (pages) => pages));
  }
}

export const bookmarksOf = ofDocument((document) => new Bookmarks(document));
