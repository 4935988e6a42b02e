import type { OpenDocument } from '../../documents/open-document';
import { fieldsOf } from '../../forms/fields';
import type { Placement } from '../../signatures/asked-place';
import { isSigned } from '../../signatures/signed';
import { textOf } from '../../text/page-texts';
import { overlaps } from '../../viewer/places';

/** A word that others have signed and the box would hide, for which no signature is made there. */
export async function coveredWord(document: OpenDocument, { page, rect }: Placement) {
  if (!isSigned(document)) return '';
  // Whoever has put a field there wants it to be filled.
  const isAsked = fieldsOf(document)
    .onPage(page)
    .some(({ field, rect: place }) => field.kind === 'signature' && overlaps(place, rect));
  const words = isAsked ? '' : ((await textOf(document, page))?.within(rect) ?? '');
  // People sign on lines, which are often typed. Of many words, the longest is found most easily.
  const found = words.match(/[\p{L}\p{N}][\p{L}\p{N}.,-]*/gu) ?? [];
  return found.reduce((longest, word) => (word.length > longest.length ? word : longest), '');
}
