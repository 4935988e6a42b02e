import type { FailureTexts } from './failure-text';

/** Several messages that mean the same to people. */
export const alike = (serbian: string, plain: string, ...messages: string[]): FailureTexts =>
  messages.map((message) => [message, serbian, plain]);
