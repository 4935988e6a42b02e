import type { OpenDocument } from './open-document';

/** What belongs to a document: made when it is first asked for, and gone with it. */
export function ofDocument<Kept>(make: (document: OpenDocument) => Kept) {
  const known = new WeakMap<OpenDocument, Kept>();
  return (document: OpenDocument) => {
    let kept = known.get(document);
    if (kept === undefined) known.set(document, (kept = make(document)));
    return kept;
  };
}
