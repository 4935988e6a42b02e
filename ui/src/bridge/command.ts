// How the page calls commands; each domain has a file of its own beside this one.

export function command<Arguments extends unknown[], Answer>(
  name: string,
  toObject: (...values: Arguments) => Record<string, unknown>,
) {
  return (...values: Arguments) => window.orvan.invoke<Answer>(name, toObject(...values));
}

/** How far long work has come. */
export interface Progress {
  done: number;
  total: number;
}
