import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts({
  title: ['Export', 'Izvezi'],
  dialogTitle: ['Export document', 'Izvoz dokumenta'],
  as: ['Save as', 'Sačuvaj kao'],
  pictures: ['Pictures', 'Slike'],
  picturesHint: ['One for each page', 'Po jedna za svaku stranu'],
  plainText: ['Plain text', 'Običan tekst'],
  plainTextHint: [
    'The words of all pages, without pictures and layout',
    'Reči sa svih strana, bez slika i preloma',
  ],
  format: ['Format', 'Format'],
  screen: ['96 dpi, for the screen', '96 dpi, za ekran'],
  office: ['150 dpi, for documents', '150 dpi, za dokumente'],
  print: ['300 dpi, for printing', '300 dpi, za štampu'],
  finest: ['576 dpi, finest', '576 dpi, najfinije'],
  chooseFolder: ['Choose folder and export…', 'Izaberi fasciklu i izvezi…'],
  chooseFile: ['Choose name and export…', 'Izaberi ime i izvezi…'],
  textFiles: ['Text files', 'Tekstualne datoteke'],
  picturesSaved: (count: number) => [
    `${englishCount(count, 'picture')} saved.`,
    `${serbianCount(count, 'slika sačuvana', 'slike sačuvane', 'slika sačuvano')}.`,
  ],
  textSaved: (name: string) => [`“${name}” is saved.`, `„${name}“ je sačuvan.`],
});
