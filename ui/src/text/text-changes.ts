import type { HeldDrawing, TextChanged } from '../bridge/text';
import { type OpenDocument, changedPage } from '../documents/open-document';
import { type Drawing, movedTo, placesOf, put } from '../drawings/drawings';

/**
 * Carries out a command that changes words and leaves the pages as large as they are. What is drawn on
 * these goes with the words.
 */
export async function changeText<Answer>(
  document: OpenDocument,
  hasNewWords: (index: number) => boolean,
  run: (drawings: HeldDrawing[]) => Promise<TextChanged<Answer>>,
  inPlaceOf?: () => number | undefined,
): Promise<Answer> {
  // The last words of a full page go on to the next one.
  const isChanged = (index: number) => hasNewWords(index) || (index > 0 && hasNewWords(index - 1));
  let drawn: readonly Drawing[] = [];
  const { answer } = await document.change(
    async () => {
      const pages = document.pages.peek();
      const indices = new Map(pages.map(({ id }, index) => [id, index]));
      drawn = document.drawings.recorded.filter(({ page }) => {
        const index = indices.get(page);
        return index !== undefined && isChanged(index);
      });
      const held = drawn.map((drawing) => ({
        page: indices.get(drawing.page)!,
        isHighlight: drawing.kind === 'highlight',
        places: placesOf(drawing),
      }));
      const changed = await run(held);
      const pageSizes = pages.map(({ width, height }) => ({ width, height }));
      return { ...changed, meta: { pageSizes } };
    },
    (pages) => pages.map((page, index) => (isChanged(index) ? changedPage(page) : page)),
    (_, { drawings }) => put(...drawn.map((drawing, index) => movedTo(drawing, drawings[index]!))),
    { inPlaceOf },
  );
  return answer;
}
