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
      found.show(results?.rects(...results.on(page.value)) ?? []);
    });
    const stopPresent = effect(() => {
      const results = search.isOpen.value ? search.results.value : undefined;
      const index = search.index.value;
      const [start, end] = results?.on(page.value) ?? [0, 0];
      present.show(index >= start && index < end ? results!.rects(index, index + 1) : []);
    });
    return [stopFound, stopPresent];
  },
};
