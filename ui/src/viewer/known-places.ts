import { type ReadonlySignal, effect, signal } from '@preact/signals';
import { ofDocument } from '../documents/of-document';
import { notifyFailure } from '../widgets/notices';
import { type PagePlace, placeOf } from './places';

type Places = ReadonlyMap<number, PagePlace>;

/** Boxes and rotation of all pages, by their look. One that has changed is missing for a moment. */
export const knownPlaces = ofDocument((document): ReadonlySignal<Places> => {
  const places = signal<Places>(new Map());
  effect(() => {
    const pages = document.pages.value;
    Promise.all(pages.map((page) => placeOf(document, page))).then((all) => {
      if (document.pages.peek() !== pages) return;
      places.value = new Map(all.flatMap((place, index) => (place ? [[pages[index]!.look, place]] : [])));
    }, notifyFailure);
  });
  return places;
});
