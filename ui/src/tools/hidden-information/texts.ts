import { texts } from '../../language/language';

export const text = texts({
  title: ['Hidden information', 'Skriveni podaci'],
  explanation: [
    'Everything ticked is removed, even where it can be seen on the pages.',
    'Uklanja se sve što je štiklirano, čak i ako se vidi na stranama.',
  ],
  reading: ['Looking for hidden information…', 'Traže se skriveni podaci…'],
  categories: {
    metadata: ['Title, author and other properties', 'Naslov, autor i druga svojstva'],
    fileAttachments: ['Attached files', 'Priložene datoteke'],
    bookmarks: ['Bookmarks', 'Obeleživači'],
    searchIndex: ['Data that other programs left', 'Podaci koje su ostavili drugi programi'],
    comments: ['Comments and drawings', 'Komentari i crteži'],
    formFields: ['Form fields', 'Polja obrasca'],
    hiddenText: ['Invisible text', 'Nevidljiv tekst'],
    hiddenLayers: ['Hidden layers', 'Skriveni slojevi'],
    deletedOrCroppedContent: ['Parts that were cropped off', 'Opsečeni delovi strana'],
    linksActionsJavaScript: ['Links and automatic actions', 'Veze i automatske radnje'],
    overlappingObjects: ['Things that lie under others', 'Ono što leži ispod nečeg drugog'],
    earlierVersions: ['Earlier versions of the document', 'Ranije verzije dokumenta'],
    descriptions: ['Descriptions of pictures', 'Opisi slika'],
  },
  fieldsStay: [
    'What was filled in stays on the pages as plain text.',
    'Ono što je upisano ostaje na stranama kao običan tekst.',
  ],
  typedInfo: [
    'What was typed as title, author, subject or keywords goes into the file with the next save.',
    'Upisani naslov, autor, tema ili ključne reči ulaze u datoteku kad je sledeći put sačuvate.',
  ],
  all: ['All that can be removed', 'Sve što može da se ukloni'],
  nothing: [
    'Nothing hidden was found. Whether a picture lies under other things was not checked.',
    'Nije nađeno ništa skriveno. Nije provereno da li neka slika leži ispod nečeg drugog.',
  ],
  nothingLeft: [
    'Nothing else was found. Whether a picture lies under other things was not checked.',
    'Ništa drugo nije nađeno. Nije provereno da li neka slika leži ispod nečeg drugog.',
  ],
  unticked: (list: string) => [
    `Not ticked any more: ${list}. The rest can be removed without that.`,
    `Više nije štiklirano: ${list}. Ostalo može da se ukloni i bez toga.`,
  ],
  removed: ['Removed:', 'Uklonjeno:'],
  undoHint: [
    'It is gone from the file when you save. Until the document is closed, Undo brings it back.',
    'Iz datoteke nestaje kad je sačuvate. Dok se dokument ne zatvori, opozivanje to vraća.',
  ],
});
