import { signal } from '@preact/signals';
import { forgetPlace } from './reading-places';

interface RecentFile {
  path: string;
}

const storageKey = 'recent-files';
const longest = 12;

function read(): RecentFile[] {
  try {
    return JSON.parse(localStorage.getItem(storageKey) ?? '[]') as RecentFile[];
  } catch {
    // A damaged list only costs the list.
    return [];
  }
}

export const recentFiles = signal(read());

function keep(files: RecentFile[]) {
  recentFiles.value = files;
  localStorage.setItem(storageKey, JSON.stringify(files));
}

export function rememberFile(path: string) {
  const others = recentFiles.value.filter((file) => file.path !== path);
  keep([{ path }, ...others].slice(0, longest));
}

export function forgetFile(path: string) {
  forgetPlace(path);
  keep(recentFiles.value.filter((file) => file.path !== path));
}
