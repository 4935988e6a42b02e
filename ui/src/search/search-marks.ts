import { effect } from '@preact/signals';
import { LineMarks } from '../text/line-marks';
import type { PageLayer } from '../viewer/layers';
import { searchIn } from './search';

/** All places that were found, and the one that is looked at more strongly. */
export const searchMarks: PageLayer = {
  kind: 'highlights',
  show({ document, page, element }) {
    const search = searchIn(document);
    const found = new LineMarks('found-text');
    const present = new LineMarks('present-text');
    element.append(found.element, present.element);
    const stopFound = effect(() => {
      const results = search.isOpen.value ? search.results.value : undefined;
      const indices = results?.on(page.value) ?? [];
      found.show(indices.flatMap((index) => results!.matches[index]!.rects));
    });
    const stopPresent = effect(() => {
      const results = search.isOpen.value ? search.results.value : undefined;
      const isHere = results?.on(page.value).includes(search.index.value);
      present.show(isHere ? search.present.value!.rects : []);
    });
    return () => {
      stopFound();
      stopPresent();
    };
  },
};
