import { posix } from 'node:path';
import { expect, it } from 'vitest';

const sources = import.meta.glob<string>('/src/**/*.{ts,tsx}', {
  eager: true,
  query: '?raw',
  import: 'default',
});

/** What each file has to know, types included. What is loaded later does not count. */
const files = new Map(Object.entries(sources).map(([path, source]) => [path, importsOf(path, source)]));

function importsOf(path: string, source: string) {
  const imports = source.matchAll(/^(?:import|export) (?:[^;']* from )?'(\.[^']+)'/gm);
  return [...imports].flatMap(([, to]) => {
    const target = posix.join(posix.dirname(path), to!);
    return [`${target}.ts`, `${target}.tsx`].filter((name) => name in sources);
  });
}

it('has no files that import each other in a circle', () => {
  const left = new Map(files);
  // Those that import none of the rest go, until only circles and what hangs on them are left.
  for (let before = 0; before !== left.size; ) {
    before = left.size;
    for (const [file, imports] of left) if (!imports.some((one) => left.has(one))) left.delete(file);
  }
  expect([...left.keys()]).toEqual([]);
});

it('builds nothing on a tool but other tools', () => {
  const isTool = (path: string) => /^\/src\/tools\/.+\//.test(path);
  const builtOnTools = [...files].filter(([file, imports]) => !isTool(file) && imports.some(isTool));
  expect(builtOnTools.map(([file]) => file)).toEqual([]);
});

it('draws pages without knowing what lies on them', () => {
  const known = new Set(['/src/viewer/viewer.ts']);
  for (const file of known) for (const one of files.get(file) ?? []) known.add(one);
  expect(known).toContain('/src/viewer/page-tile.ts');
  expect([...known].filter((file) => /layers|tool/.test(file))).toEqual([]);
});
