import { signal } from '@preact/signals';
import { pagePlaces } from '../../bridge/boxes';
import { type Link, addLink, listLinksPages, removeLink } from '../../bridge/links';
import { changeTogether } from '../../documents/change-together';
import { ContentReading } from '../../documents/content-reading';
import { ofDocument } from '../../documents/of-document';
import { type OpenDocument, type Page, changedPage } from '../../documents/open-document';
import { type Rect, framedRect, placeTold, seenRect } from '../../viewer/places';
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

  constructor(private document: OpenDocument) {
    const reading = readingOf(document);
    this.failure = reading.failure;
    const listed = (told: Told) => told.filter(([, links]) => links.length > 0);
    placeTold(document, reading.value, listed, (found) => {
      this.all.value = found.flatMap(([links, page, place]) =>
        links.map(({ url, index, rect }) => ({
          key: `${page.id} ${index}`,
          page,
          rect: seenRect(place, 'mediaUnturned', rect),
          url,
          index,
        })),
      );
    });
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
