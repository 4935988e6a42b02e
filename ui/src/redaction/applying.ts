import { isFailure } from '../bridge/failure-text';
import * as commands from '../bridge/redaction';
import type { HiddenCategory, RedactionObstacle } from '../bridge/redaction';
import { type OpenDocument, type Page, changedPage } from '../documents/open-document';
import { changeWithDrawings } from '../drawings/annotated';
import { without } from '../drawings/drawings';
import type { Rect } from '../viewer/places';
import { showPlace } from '../viewer/viewer-view';
import { forgetWords } from './forget-words';
import { type Obstacle, countPages, holds, marksOf } from './marks';
import { text } from './texts';

/** Values of fields may go from any page, so all pages are drawn anew. */
const changedPages = (pages: readonly Page[]) => pages.map(changedPage);

/** Removes what is under the marks. Whether it could is the outcome. */
export async function blackOut(document: OpenDocument) {
  const { all, blackened, outcome } = marksOf(document);
  const marks = all.peek() ?? [];
  const places = marksOf(document).countPlaces(marks);
  outcome.value = undefined;
  let obstacles: RedactionObstacle[] = [];
  let before = document.state;
  const apply = () => {
    before = document.state;
    return commands.applyRedactions(document.id).catch(async (failure) => {
      // Now, as long as the drawings are in the document.
      obstacles = await commands.redactionObstacles(document.id).catch(() => []);
      throw failure;
    });
  };
  try {
    const { properties } = await changeWithDrawings(document, apply, changedPages);
    forgetWords(document);
    const pages = new Map(document.pages.peek().map((page) => [page.id, page]));
    blackened.value = marks.map(({ page, rect }) => ({ page: pages.get(page.id)!, rect }));
    all.value = [];
    const after = document.state;
    const unsearched = await unsearchedAttachments(document);
    outcome.value = {
      kind: 'done',
      places,
      pages: countPages(marks),
      before,
      after,
      unsearched,
      properties,
    };
  } catch (failure) {
    const placed = await placeObstacles(document, obstacles);
    // Where nobody can tell, the reason is still the one above.
    const refusing = () => commands.pagesRefusingRedaction(document.id).catch(() => []);
    const pages = placed.length > 0 ? [] : await refusing();
    const isOfAttachment = isFailure(failure, 'AttachmentNotSearched');
    const unsearched = isOfAttachment ? await unsearchedAttachments(document) : [];
    outcome.value = { kind: 'refused', failure, obstacles: placed, pages, unsearched };
    if (placed[0]) showPlace(document, placed[0]);
  }
}

/** Where not even that can be told, it is true of all. */
const unsearchedAttachments = (document: OpenDocument) =>
  commands.unsearchedAttachments(document.id).catch(() => [text().allAttachments]);

/** Drawings only where nothing in the file is in the way. */
async function placeObstacles(document: OpenDocument, withDrawings: RedactionObstacle[]) {
  if (withDrawings.length === 0) return [];
  const inFile = await commands.redactionObstacles(document.id);
  const place = (obstacle: RedactionObstacle): Obstacle => {
    const page = document.pages.peek()[obstacle.page]!;
    if (inFile.length > 0) return { ...obstacle, page };
    const isIt = ({ box }: { box: Rect }) => holds(obstacle.rect, box);
    const drawing = document.drawings.on(page).find(isIt)?.id;
    return { ...obstacle, page, drawing, canGo: obstacle.canGo && drawing !== undefined };
  };
  return (inFile.length > 0 ? inFile : withDrawings).map(place);
}

/** Marks of their own cover them: one around both would take what lies between them as well. */
export async function coverObstacles(document: OpenDocument, obstacles: readonly Obstacle[]) {
  await marksOf(document).add(obstacles.map(({ page, rect }) => ({ page: page.id, rect })));
}

/** One step to undo. */
export async function deleteObstacles(document: OpenDocument, obstacles: readonly Obstacle[]) {
  const drawings = obstacles.flatMap(({ drawing }) => drawing ?? []);
  if (drawings.length > 0) await document.changeDrawings(without(drawings));
  else await document.change(() => commands.deleteRedactionObstacles(document.id), changedPages);
  marksOf(document).outcome.value = undefined;
}

const removeFromFile = (document: OpenDocument, category: HiddenCategory) =>
  document.change(() => commands.removeHidden(document.id, { categories: [category] }), changedPages);

/** One step to undo. */
export async function removeProperties(document: OpenDocument) {
  await removeFromFile(document, 'metadata');
  const { outcome } = marksOf(document);
  const last = outcome.peek();
  if (last?.kind === 'done') outcome.value = { ...last, withoutProperties: document.state };
}

/** One step to undo. */
export async function removeAttachments(document: OpenDocument) {
  await removeFromFile(document, 'fileAttachments');
  marksOf(document).outcome.value = undefined;
}
