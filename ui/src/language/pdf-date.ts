import { language } from './language';

const form = /^(?:D:)?(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?(?:([+-])(\d\d)'?(\d\d)?'?|Z)?/;

/** Milliseconds since 1970 of a PDF date such as D:20240131120000+01'00'. */
function parsePdfDate(date: string): number | undefined {
  const match = form.exec(date.trim());
  if (!match) return undefined;
  const [year, month, day, hour, minute, second] = match.slice(1, 7).map((part) => Number(part ?? NaN));
  const local = Date.UTC(year!, (month || 1) - 1, day || 1, hour || 0, minute || 0, second || 0);
  const offset = (Number(match[8] ?? 0) * 60 + Number(match[9] ?? 0)) * 60_000;
  return match[7] === '-' ? local + offset : local - offset;
}

/** Dates of another form are shown as they stand in the file. */
export function formatPdfDate(date: string | null) {
  const time = date === null ? undefined : parsePdfDate(date);
  return time === undefined ? date : formatTime(time);
}

const locale = () => (language.value === 'sr' ? 'sr-Latn-RS' : 'en-GB');

export function formatTime(time: number) {
  return new Date(time).toLocaleString(locale(), { dateStyle: 'medium', timeStyle: 'short' });
}

export function formatDay(time: number) {
  return new Date(time).toLocaleDateString(locale(), { dateStyle: 'medium' });
}
