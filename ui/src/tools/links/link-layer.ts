import { effect } from '@preact/signals';
import { onKeys } from '../../actions/keys';
import type { OpenDocument } from '../../documents/open-document';
import { dragText } from '../../text/text-dragging';
import type { PageLayer, PageView } from '../../viewer/layers';
import { elementAt } from '../../viewer/places';
import { currentViewer, showPlace } from '../../viewer/viewer-view';
import { notifyFailure } from '../../widgets/notices';
import { addressOf } from './address';
import { type PlacedLink, linksOf } from './links';
import { openLink } from './open-link';
import './links.css';

function linkElement({ viewer, document }: PageView, address: string, { key, rect }: PlacedLink) {
  const link = elementAt(rect, 'page-link');
  link.role = 'link';
  link.tabIndex = 0;
  link.dataset.link = key;
  link.title = address;
  link.ariaLabel = address;
  // Its words can be selected like all others: only a press that goes nowhere opens it.
  link.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    event.preventDefault();
    viewer.focus();
    dragText(viewer, document, event).catch(notifyFailure);
  });
  link.addEventListener('click', () => void openLink(address));
  link.addEventListener('keydown', onKeys({ Enter: () => void openLink(address) }));
  return link;
}

function enter(document: OpenDocument, link: PlacedLink) {
  showPlace(document, link);
  const element = currentViewer.peek()?.surface.querySelector<HTMLElement>(`[data-link="${link.key}"]`);
  element?.focus({ preventScroll: true });
}

/** Links to addresses outside the document. */
export const linkLayer: PageLayer = {
  kind: 'annotations',
  tabStops(document) {
    const { all, failure } = linksOf(document);
    if (failure.value) return [];
    const links = all.value?.filter(({ url }) => addressOf(url));
    return links?.map((link) => ({ ...link, enter: () => enter(document, link) }));
  },
  show(view) {
    const { document, page, element } = view;
    const links = linksOf(document);
    return effect(() => {
      const onPage = links.all.value?.filter((link) => link.page.id === page.value.id) ?? [];
      const elements = onPage.flatMap((link) => {
        const address = addressOf(link.url);
        return address ? [linkElement(view, address, link)] : [];
      });
      element.replaceChildren(...elements);
    });
  },
};
