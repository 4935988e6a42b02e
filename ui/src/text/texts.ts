import { texts } from '../language/language';

export const text = texts({
  isCopied: ['The text is copied.', 'Tekst je kopiran.'],
});
