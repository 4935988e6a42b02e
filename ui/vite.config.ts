import { defineConfig } from 'vitest/config';
import { bridgeServer } from './dev/bridge-server';
import { contentRules } from './dev/content-rules';

export default defineConfig({
  plugins: [bridgeServer(), contentRules()],
  server: { host: '127.0.0.1', port: 1420, strictPort: true },
  // Found late, these would be bundled anew, with a second copy of Preact.
  optimizeDeps: {
    include: ['preact', 'preact/hooks', 'preact/jsx-dev-runtime', '@preact/signals'],
  },
  build: {
    target: 'safari17',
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
