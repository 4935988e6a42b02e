import { effect } from '@preact/signals';
import { listLinksPages } from '../bridge/links';
import { contentReading } from '../documents/content-reading';
import { type PageLayer, putAt } from '../viewer/layers';
import { type Rect, placeOf, seenRect } from '../viewer/places';
import { notifyFailure } from '../widgets/notices';
import { addressOf } from './address';
import { openLink } from './open-link';
import './links.css';

/** All pages at once: asking for one of them takes as long. */
const linksOf = contentReading(async (documentId) => {
  const places = await window.orvan.pagePlaces(documentId);
  return new Map(await listLinksPages(documentId, [...places.keys()]));
});

function linkElement(address: string, rect: Rect) {
  const link = window.document.createElement('div');
  link.className = 'page-link';
  link.role = 'link';
  link.tabIndex = 0;
  link.title = address;
  link.ariaLabel = address;
  link.addEventListener('click', () => void openLink(address));
  link.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    void openLink(address);
  });
  putAt(link, rect);
  return link;
}

/** Links to addresses outside the document. */
export const linkLayer: PageLayer = {
  kind: 'annotations',
  show({ document, page, index, element }) {
    const links = linksOf(document).value;
    return effect(() => {
      const shown = page.value;
      const onPage = links.value?.get(index.value) ?? [];
      if (onPage.length === 0) return element.replaceChildren();
      placeOf(document, shown).then((place) => {
        if (!place || page.peek() !== shown || links.peek()?.get(index.peek()) !== onPage) return;
        const elements = onPage.flatMap(({ url, rect }) => {
          const address = addressOf(url);
          return address ? [linkElement(address, seenRect(place, 'mediaUnturned', rect))] : [];
        });
        element.replaceChildren(...elements);
      }, notifyFailure);
    });
  },
};
