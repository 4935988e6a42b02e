import { signal } from '@preact/signals';

const storageKey = 'comment-author';

/** What people call themselves in comments; empty until they have said so. */
export const author = signal(localStorage.getItem(storageKey) ?? '');

export function setAuthor(name: string) {
  author.value = name.trim();
  localStorage.setItem(storageKey, author.value);
}
