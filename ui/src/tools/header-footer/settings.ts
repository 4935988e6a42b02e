import { type HeaderFooter, type TextSlot, textSlots } from '../../bridge/stamps';
import type { OpenDocument } from '../../documents/open-document';
import { lastChoices } from '../../widgets/last-choices';

/** All of a header and footer but its pages. */
export type Settings = Record<TextSlot, string> & Omit<HeaderFooter, TextSlot | 'pages'>;

const noTexts = Object.fromEntries(textSlots.map((slot) => [slot, ''])) as Record<TextSlot, string>;

const { choices: lastLooks, change: changeLooks } = lastChoices('header-footer-looks', () => ({
  fontSize: 10,
  color: { r: 0, g: 0, b: 0, a: 255 },
  marginPts: 36,
}));

/** New ones that were begun. Their texts are for no other document. */
const begun = new WeakMap<OpenDocument, Settings>();

export const newSettings = (document: OpenDocument): Settings =>
  begun.get(document) ?? { ...noTexts, ...lastLooks.peek(), startNumber: 1 };

export function keepNew(document: OpenDocument, settings: Settings) {
  begun.set(document, settings);
}

export function forgetNew(document: OpenDocument) {
  begun.delete(document);
}

/** It is on the pages: the next one begins anew, but looks like it. */
export function finish(document: OpenDocument, { fontSize, color, marginPts }: Settings) {
  forgetNew(document);
  changeLooks({ fontSize, color, marginPts });
}

export function settingsOf({ pages: _, ...spec }: HeaderFooter): Settings {
  const texts = textSlots.map((slot) => [slot, spec[slot] ?? '']);
  return { ...spec, ...(Object.fromEntries(texts) as Record<TextSlot, string>) };
}

export function asHeaderFooter(settings: Settings, pages: number[]): HeaderFooter {
  const texts = textSlots.map((slot) => [slot, settings[slot] || null]);
  return { ...settings, ...Object.fromEntries(texts), pages };
}
