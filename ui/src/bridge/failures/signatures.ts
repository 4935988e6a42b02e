import type { FailureTexts } from '../failure-text';

export default [
  ['Could not inspect signatures: {}', 'Potpisi nisu mogli da se pročitaju: {}'],
  ['Could not verify signatures: {}', 'Potpisi nisu mogli da se provere: {}'],
  ['Could not verify signature: {}', 'Potpis nije mogao da se proveri: {}'],
] satisfies FailureTexts;
