import type { TextEditResult } from '../bridge/text';
import { type OpenDocument, changedPage } from '../documents/open-document';
import { notify } from '../widgets/notices';
import { text } from './texts';

/** Carries out a command that changes words and leaves the pages as large as they are. */
export async function changeText<Answer>(
  document: OpenDocument,
  isChanged: (index: number) => boolean,
  run: () => Promise<Answer>,
): Promise<Answer> {
  const { answer } = await document.change(
    async () => {
      const answer = await run();
      const pageSizes = document.pages.peek().map(({ width, height }) => ({ width, height }));
      return { answer, meta: { pageSizes } };
    },
    (pages) => pages.map((page, index) => (isChanged(index) ? changedPage(page) : page)),
  );
  return answer;
}

export function tellWhatMayNotShow({ fidelity }: TextEditResult) {
  if (fidelity === 'fallback') notify(text().mayNotShow);
}
