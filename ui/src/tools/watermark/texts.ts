import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts(
  {
    title: 'Watermark',
    kind: 'Put over the pages',
    aText: 'A text',
    aPicture: 'A picture',
    words: 'Text',
    draft: 'DRAFT',
    missing: (letters: string) => `The font for watermarks has no ${letters}.`,
    choosePicture: 'Choose a picture…',
    otherPicture: 'Choose another picture…',
    whichPages: 'The watermark is not on the pages: which ones are meant?',
    size: 'Size, %',
    opacity: 'Opacity, %',
    angle: 'Angle, °',
    colour: 'Colour',
    repeat: 'Repeat it all over the page',
    cancel: 'Cancel',
    applied: (count: number) => 
      `It is on ${englishCount(count, 'page')} now. What you change here changes it there.`,
    stays: 
      'A watermark becomes part of the page. Only Undo takes it away. Pages that are added later do not get it.',
  },
  {
    title: 'Vodeni žig',
    kind: 'Stavi preko strana',
    aText: 'Tekst',
    aPicture: 'Slika',
    words: 'Tekst',
    draft: 'NACRT',
    missing: (letters: string) => `Font vodenog žiga nema ${letters}.`,
    choosePicture: 'Izaberi sliku…',
    otherPicture: 'Izaberi drugu sliku…',
    whichPages: 'Vodeni žig nije na stranama: na koje strane treba staviti?',
    size: 'Veličina, %',
    opacity: 'Vidljivost, %',
    angle: 'Ugao, °',
    colour: 'Boja',
    repeat: 'Ponovi po celoj strani',
    cancel: 'Odustani',
    applied: (count: number) =>
      `Sada je na ${serbianCount(count, 'strani', 'strane', 'strana')}. Što ovde promenite, menja se i tamo.`,
    stays: 
      'Vodeni žig postaje deo strane. Uklanja ga samo opozivanje izmene. Strane koje se kasnije dodaju neće ga imati.',
  },
);
