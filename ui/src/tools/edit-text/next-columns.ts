import type { TypedLines } from '../../bridge/text';
import { textOf } from '../../text/page-texts';
import type { PageView } from '../../viewer/layers';
import { paperColour } from '../../viewer/paper-colour';
import { type Rect, elementAt } from '../../viewer/places';
import { piecesOf } from './paragraph-pieces';
import type { SetPiece } from './set-lines';
import { typingFonts } from './typing-fonts';

/** A text of the page that takes words from the typed one, or gives some back. */
export interface NextColumn {
  pieces: readonly SetPiece[];
  /** Hides it where it stood. */
  cover: HTMLElement;
}

/** Those in which a paragraph goes on, as they stand in the document. */
export class NextColumns {
  #known = new Map<number, Promise<NextColumn | undefined>>();

  constructor(private view: PageView) {}

  async load({ nextColumns }: TypedLines): Promise<NextColumn[]> {
    const columns = nextColumns.map((blockId) => {
      let column = this.#known.get(blockId);
      if (!column) this.#known.set(blockId, (column = this.#read(blockId)));
      return column;
    });
    return (await Promise.all(columns)).filter((column) => column !== undefined);
  }

  async #read(blockId: number): Promise<NextColumn | undefined> {
    const { document: file, page, index, element } = this.view;
    const text = await textOf(file, page.peek());
    const paragraph = text?.paragraphs.find(({ block }) => block.id === blockId);
    if (!paragraph) return undefined;
    const { bbox, runs, objectIds } = paragraph.block;
    const [first, ...others] = piecesOf(text!, paragraph, await typingFonts(file.id, index.peek(), objectIds));
    return {
      pieces: [{ ...first!, text: ' ' + first!.text }, ...others],
      cover: coverOf(bbox, paperColour(element, bbox, runs[0]!.color)),
    };
  }
}

export function coverOf(place: Rect, colour: string) {
  const cover = elementAt(place, 'paragraph-cover');
  cover.style.background = colour;
  // Letters reach a little out of their boxes.
  cover.style.boxShadow = `0 0 0 2px ${colour}`;
  return cover;
}
