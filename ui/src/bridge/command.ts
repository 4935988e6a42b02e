import type { CommandName } from '../../native-names';

// How the page calls commands; each domain has a file of its own beside this one.

/** Functions among the arguments hear of the progress. */
export function invoke<Answer>(name: CommandName, args: object) {
  const sent = Object.entries(args).map(([key, value]) => [
    key,
    typeof value === 'function' ? window.orvan.channel(value) : value,
  ]);
  return window.orvan.invoke<Answer>(name, Object.fromEntries(sent));
}

type Given<Arguments> = object extends Arguments ? [given?: Arguments] : [given: Arguments];

/** `Arguments` are named as the command takes them. */
export function command<Answer, Arguments = object>(name: CommandName) {
  return (...[given]: Given<Arguments>) => invoke<Answer>(name, given ?? {});
}

/** On an open document, whose id comes first. */
export function documentCommand<Answer, Arguments = object>(name: CommandName) {
  return (documentId: string, ...[given]: Given<Arguments>) =>
    invoke<Answer>(name, { documentId, ...given });
}

type Reading = <Made>(id: string, read: (id: string) => Promise<Made>) => Promise<Made>;

let reading: Reading = (id, read) => read(id);

/** See drawings/annotated.ts. */
export function readDocumentsWith(own: Reading) {
  reading = own;
}

/** What people have drawn is not in the document itself: `read` gets the id of one that has it. */
export const asShown: Reading = (id, read) => reading(id, read);

/** For commands that make something of a document, as it is shown. */
export function readingCommand<Answer, Arguments = object>(name: CommandName) {
  const run = documentCommand<Answer, Arguments>(name);
  return (id: string, ...given: Given<Arguments>) => asShown(id, (shown) => run(shown, ...given));
}

/** How far long work has come. */
export interface Progress {
  done: number;
  total: number;
}
