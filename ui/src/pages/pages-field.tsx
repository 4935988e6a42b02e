import type { OpenDocument } from '../documents/open-document';
import { englishCount, serbianCount, texts } from '../language/language';
import { TextField } from '../widgets/field';
import { selectedIndices } from './page-edits';
import { describePages, pagesIn, parsePageRanges } from './page-ranges';

const text = texts({
  hint: [
    'For example 1-3, 5. Leave empty for all pages.',
    'Na primer 1-3, 5. Ostavite prazno za sve strane.',
  ],
  wrong: (count: number) => [
    `Pages from 1 to ${count}, for example 1-3, 5.`,
    `Strane od 1 do ${count}, na primer 1-3, 5.`,
  ],
  putOnAll: ['Put on all pages', 'Stavi na sve strane'],
  putOnOne: (page: string) => [`Put on page ${page}`, `Stavi na stranu ${page}`],
  putOn: (pages: string) => [`Put on pages ${pages}`, `Stavi na strane ${pages}`],
  putOnMany: (count: number) => [
    `Put on ${englishCount(count, 'page')}`,
    `Stavi na ${serbianCount(count, 'stranu', 'strane', 'strana')}`,
  ],
});

export const wrongPages = (pageCount: number) => text().wrong(pageCount);

/** Pages as people type them; nothing typed means all. */
export function PagesField({ value, pageCount, testId, onChange }: {
  value: string;
  pageCount: number;
  testId?: string;
  onChange: (value: string) => void;
}) {
  return (
    <TextField
      label={text().pages}
      hint={text().hint}
      problem={pagesTyped(value, pageCount) ? undefined : wrongPages(pageCount)}
      placeholder={text().allPages}
      value={value}
      testId={testId}
      onChange={onChange}
    />
  );
}

/** Each page once. None when the text makes no sense. */
export function pagesTyped(typed: string, pageCount: number): number[] | undefined {
  const ranges = parsePageRanges(typed.trim() || `1-${pageCount}`, pageCount);
  return ranges && [...new Set(pagesIn(ranges))];
}

/** How the field names these pages. */
export function typedPages(indices: readonly number[], pageCount: number) {
  return indices.length === pageCount ? '' : describePages(indices.toSorted((a, b) => a - b));
}

/** For the button that puts something on pages: nobody has to look for the field to know which. */
export function putOnPages(indices: readonly number[] | undefined, pageCount: number) {
  if (!indices || (indices.length === pageCount && pageCount > 1)) return text().putOnAll;
  const longest = 12;
  const pages = describePages(indices.toSorted((a, b) => a - b));
  if (indices.length === 1) return text().putOnOne(pages);
  return pages.length > longest ? text().putOnMany(indices.length) : text().putOn(pages);
}

/** What the field begins with: people who have selected pages mean those. */
export function typedSelection(document: OpenDocument) {
  const selected = document.hasChosenPages ? selectedIndices(document) : [];
  return selected.length > 1 ? typedPages(selected, document.pages.peek().length) : '';
}
