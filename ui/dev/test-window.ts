// What the page's own tests need of a window. Vitest runs this before each file of tests.

const stored = new Map<string, string>();

Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  },
  document: { documentElement: {} },
  matchMedia: () => ({ matches: false, addEventListener() {} }),
});
Object.defineProperty(globalThis, 'navigator', { value: { language: 'en' }, configurable: true });
