import type { OpenDocument, Page } from './open-document';

type Change = Parameters<OpenDocument['change']>[0];
type Answer = Awaited<ReturnType<Change>>;

/**
 * Carries out several commands as one step of the history. If one of them fails, those before it
 * count all the same, and the failure is thrown after them.
 */
export async function changeTogether<Told extends Answer>(
  document: OpenDocument,
  commands: (() => Promise<Told>)[],
  arrange: (pages: readonly Page[], answers: readonly Told[]) => readonly Page[],
): Promise<Told> {
  const answers: Told[] = [];
  const failures: unknown[] = [];
  const run = async () => {
    for (const command of commands) {
      try {
        const answer = await command();
        answers.at(-1)?.undoSnapshot?.release();
        answers.push(answer);
      } catch (failure) {
        if (answers.length === 0) throw failure;
        failures.push(failure);
        break;
      }
    }
    return answers.at(-1)!;
  };
  const last = await document.change(run, (pages) => arrange(pages, answers));
  if (failures.length > 0) throw failures[0];
  return last;
}
