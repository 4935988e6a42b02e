import { signal } from '@preact/signals';
import type { Place } from './open-document';

const recentKey = 'recent-files';
const mostRecent = 12;

const placesKey = 'reading-places';
const mostPlaces = 200;
/** By path; the ones used last stand at the end. */
type ReadingPlace = [path: string, place: Place];

function read<Item>(key: string): Item[] {
  try {
    const items: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(items) ? items : [];
  } catch {
    // A damaged list only costs the list.
    return [];
  }
}

export const recentFiles = signal(read<{ path: string }>(recentKey));

function keepRecent(files: { path: string }[]) {
  recentFiles.value = files;
  localStorage.setItem(recentKey, JSON.stringify(files));
}

export function rememberFile(path: string) {
  const others = recentFiles.value.filter((file) => file.path !== path);
  keepRecent([{ path }, ...others].slice(0, mostRecent));
}

export function forgetFile(path: string) {
  keepPlaces(placesOfOthers(path));
  keepRecent(recentFiles.value.filter((file) => file.path !== path));
}

const placesOfOthers = (path: string) =>
  read<ReadingPlace>(placesKey).filter(([other]) => other !== path);

function keepPlaces(places: ReadingPlace[]) {
  localStorage.setItem(placesKey, JSON.stringify(places.slice(-mostPlaces)));
}

/** Where the file was last read and how large; none if it is not remembered. */
export const rememberedPlace = (path: string) =>
  read<ReadingPlace>(placesKey).find(([other]) => other === path)?.[1];

export const rememberPlace = (path: string, place: Place) =>
  keepPlaces([...placesOfOthers(path), [path, place]]);
