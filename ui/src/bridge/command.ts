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

/** How far long work has come. */
export interface Progress {
  done: number;
  total: number;
}
