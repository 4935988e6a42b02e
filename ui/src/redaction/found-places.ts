import { effect } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { LineMarks } from '../text/line-marks';
import { addPageLayer } from '../viewer/layers';
import { redactSearchIn } from './redact-search';
import '../search/search.css';

/** Shows on the pages what the search would mark. Answers how to take it away. */
export function showFoundPlaces(document: OpenDocument) {
  const search = redactSearchIn(document);
  return addPageLayer({
    kind: 'highlights',
    show(view) {
      if (view.document !== document) return;
      const found = new LineMarks('found-text');
      const chosen = new LineMarks('present-text');
      view.element.append(found.element, chosen.element);
      return effect(() => {
        const here = search.ticked.value.filter(({ page }) => page.id === view.page.value.id);
        const isChosen = ({ key }: { key: string }) => key === search.chosen.value;
        found.show(here.flatMap(({ rects }) => rects));
        chosen.show(here.filter(isChosen).flatMap(({ rects }) => rects));
      });
    },
  });
}
