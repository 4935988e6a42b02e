import type { FailureTexts } from './failure-text';

/** Several messages that mean the same to people. */
export const alike = (words: FailureTexts[string], ...messages: string[]): FailureTexts =>
  Object.fromEntries(messages.map((message) => [message, words]));
