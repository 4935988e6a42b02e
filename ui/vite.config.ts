import { transformWithEsbuild, type Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { bridgeServer } from './dev/bridge-server';
import { contentRules } from './dev/content-rules';

const target = 'safari17';
const shortly = { minify: true, treeShaking: true, charset: 'utf8', format: 'esm', target } as const;

/**
 * Makes the page's code short after everything else has read it: Vite takes the division of a
 * variable that was shortened to `of` for a regular expression.
 */
const shortening: Plugin = {
  name: 'shortening',
  generateBundle: {
    order: 'post',
    async handler(_, bundle) {
      for (const file of Object.values(bundle))
        if (file.type === 'chunk')
          file.code = (await transformWithEsbuild(file.code, file.fileName, shortly)).code;
    },
  },
};

export default defineConfig({
  plugins: [bridgeServer(), contentRules(), shortening],
  server: { host: '127.0.0.1', port: 1420, strictPort: true },
  // Found late, these would be bundled anew, with a second copy of Preact.
  optimizeDeps: {
    include: ['preact', 'preact/hooks', 'preact/jsx-dev-runtime', '@preact/signals'],
  },
  build: {
    target,
    minify: false,
    cssMinify: true,
    // Fonts stay files of their own: the content rules allow them no data addresses.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // One script: the view asks for every file twice, and a file more costs more than its reading.
    rollupOptions: { output: { inlineDynamicImports: true } },
    chunkSizeWarningLimit: 1000,
  },
  // A busy machine takes long to load the page's files.
  test: { include: ['src/**/*.test.ts'], setupFiles: 'dev/test-window.ts', testTimeout: 60_000 },
});
