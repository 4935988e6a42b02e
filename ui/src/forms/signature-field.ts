import type { Rect } from '../bridge/boxes';
import type { OpenDocument } from '../documents/open-document';
import { checkOf } from '../signatures/checking';
import { isSigned } from '../signatures/signed';
import type { PlacedField } from './fields';

/**
 * Signatures stand in a layer of their own. One that was asked for at this place has a field of its
 * own as well, and nobody needs to sign under it.
 */
export function isSignatureThere(document: OpenDocument, { field, page, rect }: PlacedField) {
  if (field.kind !== 'signature' || !isSigned(document)) return false;
  const index = document.pages.value.findIndex(({ id }) => id === page.id);
  const isThere = (box: Rect) =>
    (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(box[side] - rect[side]) < 0.005);
  return checkOf(document).boxes.value.some(
    (box) => box.fieldName === field.fieldName || (box.page === index && isThere(box.rect)),
  );
}
