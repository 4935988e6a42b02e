import { type ReadonlySignal, effect, signal } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure } from '../widgets/notices';
import { type PagePlace, placeOf } from './places';

type Places = ReadonlyMap<number, PagePlace>;
const known = new WeakMap<OpenDocument, ReadonlySignal<Places>>();

/** Boxes and rotation of all pages, by their look. One that has changed is missing for a moment. */
export function knownPlaces(document: OpenDocument): ReadonlySignal<Places> {
  const former = known.get(document);
  if (former) return former;
  const places = signal<Places>(new Map());
  known.set(document, places);
  effect(() => {
    const pages = document.pages.value;
    Promise.all(pages.map((page) => placeOf(document, page))).then((all) => {
      if (document.pages.peek() !== pages) return;
      places.value = new Map(all.flatMap((place, index) => (place ? [[pages[index]!.look, place]] : [])));
    }, notifyFailure);
  });
  return places;
}
