import { inQuotes } from '../language/language';

/**
 * Names come from strangers. Within a sentence nothing of them may turn its direction, hide a part
 * of it, or read as one of its own words.
 */

/** Joiners belong to the letters of some languages; all else that cannot be seen is left out. */
export function seenText(name: string) {
  return name
    .replace(/[\p{Cc}\p{Z}]+/gu, ' ')
    .replace(/(?![\u200C\u200D])[\p{Cf}\p{Co}\p{Cs}\p{Default_Ignorable_Code_Point}]/gu, '')
    .trim();
}

/** A name that runs from right to left keeps to itself. */
function apart(name: string) {
  const seen = seenText(name);
  const runsLeft = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u;
  return runsLeft.test(seen) ? `\u2068${seen}\u2069` : seen;
}

/** Also what only looks like quotation marks, such as two apostrophes. */
const quotes = /[\p{Quotation_Mark}\p{Pi}\p{Pf}ʹʺʻʼʽˮ˝˵˶״‘-‟′-‷⁗❛-❠〃´`]+/gu;

/** For what is called as its maker likes: a field "none", a signer "Ana after lowering the rent". */
export function quoted(name: string, longest = 40) {
  const seen = [...apart(name.replace(quotes, "'"))];
  const isLong = seen.length > longest;
  return inQuotes(isLong ? `${seen.slice(0, longest).join('').trim()}…` : seen.join(''));
}
