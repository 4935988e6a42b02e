import { effect } from '@preact/signals';
import { type PageLayer, putAt } from '../../viewer/layers';
import type { Rect } from '../../viewer/places';
import { addressOf } from './address';
import { linksOf } from './links';
import { openLink } from './open-link';
import './links.css';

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
  show({ document, page, element }) {
    const links = linksOf(document);
    return effect(() => {
      const onPage = links.all.value?.filter((link) => link.page.id === page.value.id) ?? [];
      const elements = onPage.flatMap(({ url, rect }) => {
        const address = addressOf(url);
        return address ? [linkElement(address, rect)] : [];
      });
      element.replaceChildren(...elements);
    });
  },
};
