import { texts } from '../../language/language';

export const text = texts(
  {
    title: 'Compress',
    dialogTitle: (name: string) => `Make “${name}” smaller`,
    level: 'How much',
    light: 'Without any loss',
    lightHint: 'Pictures keep every detail.',
    medium: 'Good for most uses',
    mediumHint: 'Pictures are brought to 150 dpi: sharp on the screen, fine on paper.',
    strong: 'As small as possible',
    strongHint: 'Pictures are brought to 100 dpi: for sending and reading on the screen.',
    password: 'Password',
    passwordHint: 'This file is protected. The smaller copy keeps the same protection.',
    compress: 'Choose name and compress…',
    suffix: 'smaller',
    saved: (name: string, before: string, after: string, percent: string) =>
      `“${name}” is saved: ${after} instead of ${before} (${percent} % less).`,
    alreadySmall: (name: string) =>
      `“${name}” is saved. It could not be made any smaller this way.`,
  },
  {
    title: 'Smanji',
    dialogTitle: (name: string) => `Smanjivanje datoteke „${name}“`,
    level: 'Koliko',
    light: 'Bez ikakvog gubitka',
    lightHint: 'Slike zadržavaju svaki detalj.',
    medium: 'Dobro za većinu namena',
    mediumHint: 'Slike se svode na 150 dpi: oštro na ekranu, dobro na papiru.',
    strong: 'Što manje',
    strongHint: 'Slike se svode na 100 dpi: za slanje i čitanje na ekranu.',
    password: 'Lozinka',
    passwordHint: 'Datoteka je zaštićena. Manja kopija zadržava istu zaštitu.',
    compress: 'Izaberi ime i smanji…',
    suffix: 'manji',
    saved: (name: string, before: string, after: string, percent: string) =>
      `„${name}“ je sačuvan: ${after} umesto ${before} (${percent} % manje).`,
    alreadySmall: (name: string) => `„${name}“ je sačuvan. Na ovaj način nije mogao da bude manji.`,
  },
);
