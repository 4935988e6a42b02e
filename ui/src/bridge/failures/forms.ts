import type { FailureTexts } from '../failure-text';

export default [
  ['The document has no interactive form.', 'Dokument nema interaktivni obrazac.'],
] satisfies FailureTexts;
