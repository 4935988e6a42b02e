import { applyRedactions, redactSearch } from '../bridge/redaction';
import { type OpenDocument, type Page, changedPage } from '../documents/open-document';
import { changeWithDrawings } from '../drawings/annotated';
import { without } from '../drawings/drawings';
import { type Rect, wholePage } from '../viewer/places';
import { forgetWords } from './forget-words';
import { type Obstacle, countPages, holds, marksOf, showPlace } from './marks';
import { scansAmong } from './redact-search';

const searchForNothing = {
  query: { kind: 'phrases' as const, value: [] },
  wholeWord: false,
  caseSensitive: false,
};

/** Values of fields may go from any page, so all pages are drawn anew. */
const changedPages = (pages: readonly Page[]) => pages.map(changedPage);

/** Removes what is under the marks. Whether it could is the outcome. */
export async function blackOut(document: OpenDocument) {
  const { all, outcome } = marksOf(document);
  const marks = all.peek() ?? [];
  outcome.value = undefined;
  let obstacles: RedactionObstacle[] = [];
  const apply = () =>
    applyRedactions(document.id).catch(async (failure) => {
      // Now, as long as the drawings are in the document.
      obstacles = await window.orvan.redactionObstacles(document.id).catch(() => []);
      throw failure;
    });
  try {
    await changeWithDrawings(document, apply, changedPages);
    forgetWords(document);
    all.value = [];
    outcome.value = { kind: 'done', places: marks.length, pages: countPages(marks) };
  } catch (failure) {
    const obstacle = await firstObstacle(document, obstacles);
    const scans = obstacle ? [] : await markedScans(document);
    outcome.value = { kind: 'refused', failure, obstacle, scans };
    if (obstacle) showPlace(document, obstacle);
  }
}

async function firstObstacle(document: OpenDocument, withDrawings: RedactionObstacle[]) {
  if (withDrawings.length === 0) return undefined;
  const [inFile] = await window.orvan.redactionObstacles(document.id);
  const first = inFile ?? withDrawings[0]!;
  const page = document.pages.peek()[first.page]!;
  const isIt = ({ box }: { box: Rect }) => holds(first.rect, box);
  const drawing = inFile ? undefined : document.drawings.on(page).find(isIt)?.id;
  return { ...first, page, drawing, canGo: first.canGo && (inFile || drawing) !== undefined };
}

/** Numbers of the pages that are pictures of paper and have marks on a part of them. */
async function markedScans(document: OpenDocument) {
  const marks = marksOf(document).all.peek() ?? [];
  const { pages: kinds } = await redactSearch(document.id, searchForNothing);
  const isPart = ({ rect }: { rect: Rect }) => !holds(rect, wholePage);
  const partly = new Set(marks.filter(isPart).map(({ page }) => page.id));
  const pages = document.pages.peek();
  return scansAmong(kinds).filter((index) => partly.has(pages[index]?.id ?? -1));
}

/** A mark of its own covers it: one around both would take what lies between them as well. */
export async function coverObstacle(document: OpenDocument, { page, rect }: Obstacle) {
  await marksOf(document).add([{ page: page.id, rect }]);
}

export async function deleteObstacle(document: OpenDocument, { annotation, page, drawing }: Obstacle) {
  if (drawing !== undefined) await document.changeDrawings(without([drawing]));
  else {
    await document.change(
      async () => ({ meta: await window.orvan.deleteRedactionObstacle(document.id, annotation) }),
      (pages) => pages.map((one) => (one.id === page.id ? changedPage(one) : one)),
    );
  }
  marksOf(document).outcome.value = undefined;
}
