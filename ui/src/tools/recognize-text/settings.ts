import type { OcrLanguage, OcrSpec } from '../../bridge/ocr';
import { language } from '../../language/language';
import { lastChoices } from '../../widgets/last-choices';

interface Settings {
  languages: readonly string[];
  output: OcrSpec['output'];
  dpi: number | null;
}

export const mostLanguages = 3;

export const { choices: settings, change } = lastChoices<Settings>('recognize-text', () => ({
  languages: [],
  output: 'searchable',
  dpi: null,
}));

/** Those last chosen that are still installed, or what people here mostly read, whatever the window speaks. */
export function chosenLanguages(installed: readonly OcrLanguage[]): string[] {
  const areThere = (codes: readonly string[]) =>
    codes.filter((code) => installed.some((one) => one.code === code));
  const chosen = areThere(settings.value.languages);
  if (chosen.length > 0) return chosen;
  const usual = areThere(language.value === 'sr' ? ['srp_latn', 'eng'] : ['eng', 'srp_latn']);
  return usual.length > 0 ? usual : installed.slice(0, 1).map(({ code }) => code);
}

export function chosenSpec(installed: readonly OcrLanguage[]): Omit<OcrSpec, 'pages'> {
  const { output, dpi } = settings.value;
  const downsampleDpi = output === 'searchable' ? dpi : null;
  return { languages: chosenLanguages(installed), output, downsampleDpi };
}
