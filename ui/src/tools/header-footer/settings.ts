import { type HeaderFooter, type TextSlot, textSlots } from '../../bridge/stamps';
import { lastChoices } from '../../widgets/last-choices';

/** All of a header and footer but its pages. */
export type Settings = Record<TextSlot, string> & Omit<HeaderFooter, TextSlot | 'pages'>;

const noTexts = Object.fromEntries(textSlots.map((slot) => [slot, ''])) as Record<TextSlot, string>;

export const { choices: lastSettings, change: remember } = lastChoices<Settings>(
  'header-footer',
  () => ({
    ...noTexts,
    footerCenter: '{page} / {pages}',
    fontSize: 10,
    color: { r: 0, g: 0, b: 0, a: 255 },
    marginPts: 36,
    startNumber: 1,
  }),
);

export function settingsOf({ pages: _, ...spec }: HeaderFooter): Settings {
  const texts = textSlots.map((slot) => [slot, spec[slot] ?? '']);
  return { ...spec, ...(Object.fromEntries(texts) as Record<TextSlot, string>) };
}

export function asHeaderFooter(settings: Settings, pages: number[]): HeaderFooter {
  const texts = textSlots.map((slot) => [slot, settings[slot] || null]);
  return { ...settings, ...Object.fromEntries(texts), pages };
}
