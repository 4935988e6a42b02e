import { texts } from '../../language/language';

export const text = texts({
  title: ['Edit text', 'Izmeni tekst'],
  explanation: [
    'Click into a paragraph and type. Only this text changes, in the font that it has.',
    'Kliknite u pasus i kucajte. Menja se samo taj tekst, u fontu koji ima.',
  ],
  emptyCell: ['Empty cell', 'Prazno polje tabele'],
  bold: ['Bold', 'Podebljano'],
  italic: ['Italic', 'Kurziv'],
  left: ['To the left', 'Ulevo'],
  center: ['Centred', 'Na sredinu'],
  right: ['To the right', 'Udesno'],
  justified: ['Justified', 'Obostrano'],
  size: ['Size', 'Veličina'],
  font: ['Font', 'Font'],
  ownFont: ['As in the document', 'Kao u dokumentu'],
  sans: ['Sans serif', 'Bez serifa'],
  serif: ['Serif', 'Sa serifima'],
  mono: ['Typewriter', 'Pisaća mašina'],
  missing: (letters: string) => [
    `The font of the document has no ${letters}. Words with such letters are written in a similar font.`,
    `Font dokumenta nema ${letters}. Reči s tim slovima biće napisane sličnim fontom.`,
  ],
  onPage: (number: number, reason: string) => [`Page ${number}: ${reason}`, `Strana ${number}: ${reason}`],
  wayOut: ['Escape gives up what you have typed.', 'Taster Escape odbacuje ono što ste otkucali.'],
});
