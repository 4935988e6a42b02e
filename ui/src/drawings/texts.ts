import { texts } from '../language/language';

export const text = texts({
  highlight: ['Highlight', 'Istakni'],
  rectangle: ['Rectangle', 'Pravougaonik'],
  ellipse: ['Ellipse', 'Elipsa'],
  line: ['Line', 'Linija'],
  ink: ['Pen', 'Olovka'],
  text: ['Text', 'Tekst'],
  image: ['Picture', 'Slika'],
  signature: ['Picture of a signature', 'Slika potpisa'],
  howTo: {
    none: [
      'Choose a tool, or click on a drawing to change it. Shift adds to what is selected.',
      'Izaberite alat ili kliknite na crtež da ga izmenite. Shift dodaje izabranom.',
    ],
    highlight: [
      'Drag over text, or around any other place.',
      'Prevucite preko teksta ili oko bilo kog drugog mesta.',
    ],
    rectangle: [
      'Drag from corner to corner. Shift makes a square.',
      'Prevucite od ugla do ugla. Shift pravi kvadrat.',
    ],
    ellipse: [
      'Drag from corner to corner. Shift makes a circle.',
      'Prevucite od ugla do ugla. Shift pravi krug.',
    ],
    line: [
      'Drag from end to end. Shift keeps the angle true.',
      'Prevucite od kraja do kraja. Shift drži pravi ugao.',
    ],
    ink: ['Draw on the page with the button held down.', 'Crtajte po strani držeći taster miša.'],
    text: ['Click where the text should begin.', 'Kliknite gde tekst treba da počne.'],
    signature: ['Click where the signature should stand.', 'Kliknite gde potpis treba da stoji.'],
  },
  escape: ['Escape ends the tool.', 'Escape završava rad sa alatom.'],
  width: ['Width in points', 'Debljina u tačkama'],
  size: ['Text size', 'Veličina teksta'],
  angle: ['Angle', 'Ugao'],
  missing: (letters: string) => [
    `The font has no ${letters}. In the file, there will be a gap.`,
    `Font nema ${letters}. U datoteci će tu biti praznina.`,
  ],
  colours: {
    yellow: ['Yellow', 'Žuta'],
    green: ['Green', 'Zelena'],
    red: ['Red', 'Crvena'],
    orange: ['Orange', 'Narandžasta'],
    blue: ['Blue', 'Plava'],
    black: ['Black', 'Crna'],
  },
  textOf: (words: string) => [`Text: ${words}`, `Tekst: ${words}`],
  typing: ['Text on the page', 'Tekst na strani'],
  drawHere: ['Sign here with the mouse', 'Potpišite se ovde mišem'],
  clear: ['Start again', 'Počni ponovo'],
  fromFile: ['Picture from a file…', 'Slika iz datoteke…'],
  place: ['Choose its place', 'Izaberi mesto'],
  noSignature: [
    'This is only a picture. It proves nothing about who signed, or whether the document was changed. A digital signature is made with “Sign”.',
    'Ovo je samo slika. Ne dokazuje ko je potpisao, niti da dokument nije menjan. Digitalni potpis se pravi pomoću „Potpiši“.',
  ],
});
