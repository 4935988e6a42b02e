import type { Plugin } from 'vite';

const rules = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "img-src 'self' data:",
  "font-src 'self'",
  "connect-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ');

/** Writes the content rules into the built page. The development server needs inline styles. */
export function contentRules(): Plugin {
  return {
    name: 'content-rules',
    apply: 'build',
    transformIndexHtml: () => [
      {
        tag: 'meta',
        attrs: { 'http-equiv': 'Content-Security-Policy', content: rules },
        injectTo: 'head-prepend',
      },
    ],
  };
}
