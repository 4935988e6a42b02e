import { effect, signal } from '@preact/signals';
import { pagePlaces } from '../../bridge/boxes';
import { type Link, addLink, listLinksPages, removeLink } from '../../bridge/links';
import { changeTogether } from '../../documents/change-together';
import { ContentReading } from '../../documents/content-reading';
import { ofDocument } from '../../documents/of-document';
import { type OpenDocument, type Page, changedPage } from '../../documents/open-document';
import { type Rect, framedRect, knownPlaces, seenRect } from '../../viewer/places';
import type { Thing } from '../../viewer/thing-selection';
import { text } from './texts';

/** A link to an address outside the document. */
export interface PlacedLink extends Thing<string> {
  url: string;
  /** Among the links of its page. */
  index: number;
}

type Told = [page: number, links: Link[]][];

/** All pages at once: asking for one of them takes as long. */
const readingOf = ofDocument((document) => {
  const read = (id: string) => listLinksPages(id, { pages: [...document.pages.peek().keys()] });
  return new ContentReading(document, read);
});

/** They look as before, but people are to see where something was changed or undone. */
const changed = (affected: readonly Page[]) => (pages: readonly Page[]) =>
  pages.map((page) => (affected.some(({ id }) => id === page.id) ? changedPage(page) : page));

/** The links of a document, with where they are seen on its pages. */
class Links {
  /** None until they are known. */
  readonly all = signal<readonly PlacedLink[] | undefined>(undefined);
  readonly failure;
  #placed?: Told;

  constructor(private document: OpenDocument) {
    const reading = readingOf(document);
    this.failure = reading.failure;
    effect(() => {
      const told = reading.value.value;
      // Pages that have moved since then keep what is known of them until there is an answer.
      if (told && told !== this.#placed) this.#place(told);
    });
  }

  #place(told: Told) {
    const links: PlacedLink[] = [];
    // Most documents have none, and need not be asked for their pages.
    const hasSome = told.some(([, onPage]) => onPage.length > 0);
    const places = hasSome ? knownPlaces(this.document).value : undefined;
    for (const [number, onPage] of told) {
      if (onPage.length === 0) continue;
      const page = this.document.pages.peek()[number];
      const place = page && places?.get(page.look);
      // They are about to come.
      if (!place) return;
      for (const { url, index, rect } of onPage)
        links.push({
          key: `${page.id} ${index}`,
          page,
          rect: seenRect(place, 'mediaUnturned', rect),
          url,
          index,
        });
    }
    this.all.value = links;
    this.#placed = told;
  }

  add(page: Page, seen: Rect, url: string) {
    const run = async () => {
      const places = await pagePlaces(this.document.id);
      const number = this.document.indexOf(page);
      const place = places[number];
      if (!place) throw new Error(text().pageIsGone);
      return addLink(this.document.id, { page: number, rect: framedRect(place, 'mediaUnturned', seen), url });
    };
    return this.document.change(run, changed([page]));
  }

  remove(links: readonly PlacedLink[]) {
    // From the last of a page, as that leaves the numbers of the others.
    const inOrder = links.toSorted((a, b) => b.index - a.index);
    const commands = inOrder.map((link) => async () => {
      const number = this.document.indexOf(link.page);
      const [told] = await listLinksPages(this.document.id, { pages: [number] });
      // Never another one that has taken its place.
      if (told?.[1][link.index]?.url !== link.url) throw new Error(text().linkIsGone);
      return removeLink(this.document.id, { page: number, index: link.index });
    });
    return changeTogether(this.document, commands, changed(links.map(({ page }) => page)));
  }
}

export const linksOf = ofDocument((document) => new Links(document));
