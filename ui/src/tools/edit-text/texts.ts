import { texts } from '../../language/language';

export const text = texts(
  {
    title: 'Edit text',
    explanation: 'Click into a paragraph and type. Only this text changes, in the font that it has.',
    isFixed: 'This text is part of a drawing and cannot be changed.',
    bold: 'Bold',
    italic: 'Italic',
    center: 'Centred',
    right: 'To the right',
    size: 'Size',
    colour: 'Colour',
    font: 'Font',
    ownFont: 'As in the document',
    sans: 'Sans serif',
    serif: 'Serif',
    mono: 'Typewriter',
    missing: (letters: string) =>
      `The font of the document has no ${letters}. Words with such letters are written in a similar font.`,
    done: 'Done',
    cancel: 'Cancel',
  },
  {
    title: 'Izmeni tekst',
    explanation: 'Kliknite u pasus i kucajte. Menja se samo taj tekst, u fontu koji ima.',
    isFixed: 'Ovaj tekst je deo crteža i ne može da se menja.',
    bold: 'Podebljano',
    italic: 'Kurziv',
    center: 'Na sredinu',
    right: 'Udesno',
    size: 'Veličina',
    colour: 'Boja',
    font: 'Font',
    ownFont: 'Kao u dokumentu',
    sans: 'Bez serifa',
    serif: 'Sa serifima',
    mono: 'Pisaća mašina',
    missing: (letters: string) =>
      `Font dokumenta nema ${letters}. Reči s tim slovima biće napisane sličnim fontom.`,
    done: 'Gotovo',
    cancel: 'Odustani',
  },
);
