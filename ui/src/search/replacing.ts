import { failureText } from '../bridge/failure-text';
import { type Replacements, replaceAll, replaceMatch } from '../bridge/text';
import { describePages } from '../pages/page-ranges';
import { changeText } from '../text/text-changes';
import { notify, warn } from '../widgets/notices';
import type { Results } from './results';
import type { Search } from './search';
import { text } from './texts';

/** None when the document has changed since they were found: other words may stand there now. */
async function currentResults(search: Search): Promise<Results | undefined> {
  const { document } = search;
  const results = search.results.peek();
  if (results && results.query === search.query.peek() && results.pages === document.pages.peek())
    return results;
  await search.refresh(({ count }) => Math.min(search.index.peek(), count - 1));
  return undefined;
}

/** Replaces the place that is looked at and goes on to the next one. */
export async function replacePresent(search: Search) {
  const results = await currentResults(search);
  const match = search.present.peek();
  if (!results || !match) return;
  const { document, replacement } = search;
  await changeText(
    document,
    (index) => index === match.page,
    (drawings) => replaceMatch(document.id, { m: match, replacement: replacement.peek(), drawings }),
  );
  search.hasReplaced.value = true;
  const index = search.index.peek();
  await search.refresh(({ count }) => {
    // The new words may hold the old ones.
    const added = count - (results.count - 1);
    return count === 0 ? 0 : (index + Math.max(added, 0)) % count;
  });
  search.goTo(search.index.peek());
}

export async function replaceEverywhere(search: Search) {
  const results = await currentResults(search);
  if (!results) return;
  const { document, replacement } = search;
  const answer = await changeText(
    document,
    (index) => results.on(results.pages[index]!)[1] > 0,
    async (drawings) => {
      const changed = await replaceAll(document.id, results.query, replacement.peek(), drawings);
      // Fails, so that there is no step to undo.
      if (changed.answer.replaced === 0) throw whyLeft(changed.answer, results) || text().cannotReplace;
      return changed;
    },
  );
  search.hasReplaced.value = true;
  const { replaced, left, leftOn } = answer;
  if (left === 0) return notify(text().replaced(replaced));
  const parts = [text().partlyReplaced(replaced, replaced + left)];
  if (leftOn.length > 1) parts.push(text().leftOn(describePages(leftOn)));
  warn([...parts, whyLeft(answer, results)].join(' '));
}

/** The reason speaks of "this page", which need not be the one that people see. */
function whyLeft({ reason, leftOn }: Replacements, { pages }: Results) {
  const why = failureText(reason);
  return reason && pages.length > 1 ? `${text().page(leftOn[0]! + 1)}: ${why}` : why;
}
