import { texts } from '../../language/language';

export const text = texts({
  title: ['Compress', 'Smanji'],
  dialogTitle: (name: string) => [`Make “${name}” smaller`, `Smanjivanje datoteke „${name}“`],
  level: ['How much', 'Koliko'],
  light: ['Without any loss', 'Bez ikakvog gubitka'],
  lightHint: ['Pictures keep every detail.', 'Slike zadržavaju svaki detalj.'],
  medium: ['Good for most uses', 'Dobro za većinu namena'],
  mediumHint: [
    'Pictures are brought to 150 dpi: sharp on the screen, fine on paper.',
    'Slike se svode na 150 dpi: oštro na ekranu, dobro na papiru.',
  ],
  strong: ['As small as possible', 'Što manje'],
  strongHint: [
    'Pictures are brought to 100 dpi: for sending and reading on the screen.',
    'Slike se svode na 100 dpi: za slanje i čitanje na ekranu.',
  ],
  passwordHint: [
    'This file is protected. The smaller copy keeps the same protection.',
    'Datoteka je zaštićena. Manja kopija zadržava istu zaštitu.',
  ],
  compress: ['Choose name and compress…', 'Izaberi ime i smanji…'],
  suffix: ['smaller', 'manji'],
  saved: (name: string, before: string, after: string, percent: string) => [
    `“${name}” is saved: ${after} instead of ${before} (${percent} % less).`,
    `„${name}“ je sačuvan: ${after} umesto ${before} (${percent} % manje).`,
  ],
  alreadySmall: (name: string) => [
    `“${name}” is saved. It could not be made any smaller this way.`,
    `„${name}“ je sačuvan. Na ovaj način nije mogao da bude manji.`,
  ],
});
