import type { Place } from './open-document';

const storageKey = 'reading-places';
const most = 200;

/** By path; the ones used last stand at the end. */
type Places = [path: string, place: Place][];

function read(): Places {
  try {
    const places: unknown = JSON.parse(localStorage.getItem(storageKey) ?? '[]');
    return Array.isArray(places) ? (places as Places) : [];
  } catch {
    // A damaged list only costs the list.
    return [];
  }
}

/** Where the file was last read and how large; none if it is not remembered. */
export function rememberedPlace(path: string): Place | undefined {
  return read().find(([other]) => other === path)?.[1];
}

export function rememberPlace(path: string, place: Place) {
  const others = read().filter(([other]) => other !== path);
  localStorage.setItem(storageKey, JSON.stringify([...others, [path, place]].slice(-most)));
}

export function forgetPlace(path: string) {
  localStorage.setItem(storageKey, JSON.stringify(read().filter(([other]) => other !== path)));
}
