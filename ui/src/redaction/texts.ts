import { englishCount, serbianCount, texts } from '../language/language';

const places = (count: number) => englishCount(count, 'place');
const pages = (count: number) => englishCount(count, 'page');
const mesta = (count: number) => serbianCount(count, 'mesto', 'mesta', 'mesta');
const naStranama = (count: number) => serbianCount(count, 'strani', 'strane', 'strana');

export const text = texts({
  title: ['Black out', 'Zacrni'],
  views: ['What to do', 'Šta se radi'],
  marks: ['Marks', 'Oznake'],
  search: ['Search', 'Pretraga'],
  howTo: [
    'Drag over text or around an area. Double-click marks a word. With Alt, text counts as an area too.',
    'Prevucite preko teksta ili oko oblasti. Dvoklik označava reč. Uz Alt se i tekst označava kao oblast.',
  ],
  newFrame: ['Put a frame on the page', 'Stavi okvir na stranu'],
  newArea: [
    'Area to black out. Arrows move it, with Ctrl they resize it, Enter marks it',
    'Oblast za zacrnjivanje. Strelice je pomeraju, uz Ctrl joj menjaju veličinu, Enter je označava',
  ],
  markArea: ['Mark this area', 'Označi ovu oblast'],
  markText: ['Mark for blacking out', 'Označi za zacrnjivanje'],
  wholePages: ['Whole pages', 'Cele strane'],
  wholePagesHint: ['For example 1-3, 5', 'Na primer 1-3, 5'],
  markThese: ['Mark', 'Označi'],
  mark: ['Area to be blacked out', 'Oblast za zacrnjivanje'],
  isMarked: ['This is marked already.', 'Ovo je već označeno.'],
  othersStay: [
    'Marks made by another program can only be deleted there.',
    'Oznake iz drugog programa mogu da se obrišu samo tamo.',
  ],
  none: ['Nothing is marked yet.', 'Još ništa nije označeno.'],
  loading: ['Reading the marks…', 'Oznake se učitavaju…'],
  list: ['Marked places', 'Označena mesta'],
  wholePage: ['Whole page', 'Cela strana'],
  noWords: ['Area', 'Oblast'],
  byOthers: ['Made by another program', 'Iz drugog programa'],
  deleteMark: ['Delete mark', 'Obriši oznaku'],
  deleteOnPage: (number: number) => [
    `Delete the marks on page ${number}`,
    `Obriši oznake na strani ${number}`,
  ],
  deleteAll: ['Delete all', 'Obriši sve'],
  searchFor: ['Search for', 'Traži'],
  words: ['Words or phrases', 'Reči ili izraze'],
  wordsHint: ['One per line', 'Po jedan u redu'],
  patterns: {
    phoneNumbers: ['Phone numbers', 'Brojeve telefona'],
    creditCards: ['Card numbers', 'Brojeve kartica'],
    socialSecurityNumbers: ['US social security numbers', 'Američke brojeve osiguranja'],
    emailAddresses: ['E-mail addresses', 'Adrese e-pošte'],
    dates: ['Dates', 'Datume'],
    jmbg: ['JMBG numbers', 'JMBG'],
  },
  searching: ['Searching…', 'Pretraga je u toku…'],
  notFound: ['Not found.', 'Nije nađeno.'],
  missing: (words: readonly string[]) => [
    `Not found: ${words.map((one) => `“${one}”`).join(', ')}.`,
    `Nije nađeno: ${words.map((one) => `„${one}“`).join(', ')}.`,
  ],
  results: [
    'Found places. Space ticks, arrows show the next one',
    'Nađena mesta. Razmak štiklira, strelice prikazuju sledeće',
  ],
  tickAll: (count: number) => [`All ${places(count)}`, `Sva mesta (${count})`],
  withoutText: (list: string) => [
    `Pages without text, or with letters that can’t be read: ${list}. Words on them may not be found.`,
    `Strane bez teksta ili sa slovima koja ne mogu da se pročitaju: ${list}. Reči na njima možda nisu nađene.`,
  ],
  recognized: (list: string) => [
    `Scans with recognised text: ${list}. Words that were misread are not found.`,
    `Skenirane strane sa prepoznatim tekstom: ${list}. Pogrešno pročitane reči se ne nalaze.`,
  ],
  withPictures: (list: string) => [
    `Pages with pictures: ${list}. Words in pictures are not found.`,
    `Strane sa slikama: ${list}. Reči na slikama se ne nalaze.`,
  ],
  notSearched: [
    'Notes, bookmarks and properties are not searched here.',
    'Beleške, obeleživači i svojstva se ovde ne pretražuju.',
  ],
  markPlaces: (count: number) => [
    count > 0 ? `Mark ${places(count)}` : 'Mark places',
    count > 0 ? `Označi ${mesta(count)}` : 'Označi mesta',
  ],
  blackOut: (count: number) => [
    count > 0 ? `Black out ${places(count)}…` : 'Black out…',
    count > 0 ? `Zacrni ${mesta(count)}…` : 'Zacrni…',
  ],
  stays: [
    'Marks alone remove nothing: everything is still in the file.',
    'Oznake same ništa ne uklanjaju: sve je i dalje u datoteci.',
  ],
  question: (count: number, pageCount: number) => [
    `Black out ${places(count)} on ${pages(pageCount)}?`,
    `Zacrniti ${mesta(count)} na ${naStranama(pageCount)}?`,
  ],
  forGood: [
    'When you save, what lies under the black is gone from the file.',
    'Kad sačuvate dokument, ono što je ispod crnog nestaje iz datoteke.',
  ],
  done: (count: number, pageCount: number) => [
    `${places(count)} on ${pages(pageCount)} ${count === 1 ? 'was' : 'were'} removed.`,
    `${serbianCount(count, 'mesto uklonjeno', 'mesta uklonjena', 'mesta uklonjeno')} na ${naStranama(pageCount)}.`,
  ],
  proof: [
    'The result was read again: nothing is left under the black.',
    'Rezultat je ponovo pročitan: ispod crnog nije ostalo ništa.',
  ],
  elsewhere: [
    'Bookmarks, comments and properties may still hold the same words.',
    'Obeleživači, komentari i svojstva možda još sadrže iste reči.',
  ],
  properties: (texts: readonly string[]) => [
    `The file’s properties still hold words that were blacked out: ${texts.map((one) => `“${one}”`).join(', ')}.`,
    `Svojstva datoteke još sadrže zacrnjene reči: ${texts.map((one) => `„${one}“`).join(', ')}.`,
  ],
  clearProperties: ['Remove the properties', 'Ukloni svojstva'],
  unsearched: (list: string) => [
    `Attachments that could not be searched: ${list}.`,
    `Prilozi koji nisu mogli da se pretraže: ${list}.`,
  ],
  unnamed: ['a file without a name', 'datoteka bez imena'],
  allAttachments: ['all of them', 'svi'],
  detach: ['Remove the attached files', 'Ukloni priložene datoteke'],
  undoHint: [
    'Until the document is closed, Undo brings back what was there.',
    'Dok se dokument ne zatvori, opozivanje vraća ono što je tu bilo.',
  ],
  back: [
    'What was blacked out is back in the document, with its marks.',
    'Ono što je bilo zacrnjeno ponovo je u dokumentu, zajedno sa oznakama.',
  ],
  hidden: ['Look for hidden information', 'Potraži skrivene podatke'],
  refused: ['Nothing was blacked out.', 'Ništa nije zacrnjeno.'],
  show: (count: number) => [
    count > 1 ? 'Show the next one' : 'Show the place',
    count > 1 ? 'Prikaži sledeće' : 'Prikaži mesto',
  ],
  cover: (count: number) => [
    count > 1 ? `Extend the marks over all ${count}` : 'Extend the mark',
    count > 1 ? `Proširi oznake preko svih (${count})` : 'Proširi oznaku',
  ],
  delete: (count: number) => [
    count > 1 ? `Delete all ${count}` : 'Delete it',
    count > 1 ? `Obriši sve (${count})` : 'Obriši',
  ],
  crossing: (page: number, number: number, count: number) => [
    count > 1
      ? `There are ${count} such places. Number ${number} is on page ${page}.`
      : `It is on page ${page}.`,
    count > 1
      ? `Takvih mesta ima ${count}. Broj ${number} je na strani ${page}.`
      : `Nalazi se na strani ${page}.`,
  ],
  picturesOn: (list: string) => [
    `Pages with such pictures under marks: ${list}.`,
    `Strane sa takvim slikama ispod oznaka: ${list}.`,
  ],
  stillMarked: (count: number) => [
    `${places(count)} ${count === 1 ? 'is' : 'are'} marked to be blacked out and still readable in the file.`,
    `${serbianCount(count, 'mesto je označeno', 'mesta su označena', 'mesta je označeno')} za zacrnjivanje, a tekst ispod oznaka još može da se pročita iz datoteke.`,
  ],
  review: ['Review', 'Pregledaj'],
});
