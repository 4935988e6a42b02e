import type { CommandName } from '../../native-names';

// How the page calls commands; each domain has a file of its own beside this one.

/** Functions among the arguments hear of the progress. */
export function invoke<Answer>(name: CommandName, args: Record<string, unknown>) {
  const sent = Object.entries(args).map(([key, value]) => [
    key,
    typeof value === 'function' ? window.orvan.channel(value as never) : value,
  ]);
  return window.orvan.invoke<Answer>(name, Object.fromEntries(sent));
}

/** `keys` are the names under which the command takes the arguments. */
export function command<Arguments extends unknown[], Answer>(
  name: CommandName,
  ...keys: { [Index in keyof Arguments]-?: string }
) {
  return (...values: Arguments) =>
    invoke<Answer>(name, Object.fromEntries(keys.map((key, index) => [key, values[index]])));
}

type Reading = <Made>(id: string, read: (id: string) => Promise<Made>) => Promise<Made>;

let reading: Reading = (id, read) => read(id);

/** See drawings/annotated.ts. */
export function readDocumentsWith(own: Reading) {
  reading = own;
}

/** What people have drawn is not in the document itself: `read` gets the id of one that has it. */
export const asShown: Reading = (id, read) => reading(id, read);

/** For commands that make something of a document, as it is shown. Its id comes first. */
export function readingCommand<Others extends unknown[], Answer>(
  name: CommandName,
  ...keys: { [Index in keyof Others]-?: string }
) {
  const run = command<[string, ...Others], Answer>(name, 'documentId', ...(keys as never));
  return (id: string, ...others: Others) => asShown(id, (shown) => run(shown, ...others));
}

/** How far long work has come. */
export interface Progress {
  done: number;
  total: number;
}
