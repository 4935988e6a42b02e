import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts({
  title: ['Watermark', 'Vodeni žig'],
  kind: ['Put over the pages', 'Stavi preko strana'],
  aText: ['A text', 'Tekst'],
  aPicture: ['A picture', 'Slika'],
  words: ['Text', 'Tekst'],
  draft: ['DRAFT', 'NACRT'],
  choosePicture: ['Choose a picture…', 'Izaberi sliku…'],
  otherPicture: ['Choose another picture…', 'Izaberi drugu sliku…'],
  whichPages: [
    'The watermark is not on the pages: which ones are meant?',
    'Vodeni žig nije na stranama: na koje strane treba staviti?',
  ],
  size: ['Size, %', 'Veličina, %'],
  angle: ['Angle, °', 'Ugao, °'],
  repeat: ['Repeat it all over the page', 'Ponovi po celoj strani'],
  applied: (count: number) => [
    `It is on ${englishCount(count, 'page')} now. What you change here changes it there.`,
    `Sada je na ${serbianCount(count, 'strani', 'strane', 'strana')}. Što ovde promenite, menja se i tamo.`,
  ],
  stays: [
    'A watermark becomes part of the page. Only Undo takes it away. Pages that are added later do not get it.',
    'Vodeni žig postaje deo strane. Uklanja ga samo opozivanje izmene. Strane koje se kasnije dodaju neće ga imati.',
  ],
});
