import { texts } from '../language/language';

/** Texts of the frame around the document: toolbar, tabs, start page, preferences. */
export const text = texts({
  openFile: ['Open…', 'Otvori…'],
  undo: ['Undo', 'Opozovi'],
  redo: ['Redo', 'Ponovi'],
  zoomIn: ['Zoom in', 'Uvećaj'],
  zoomOut: ['Zoom out', 'Umanji'],
  actualSize: ['Actual size', 'Stvarna veličina'],
  fitWidth: ['Fit width', 'Po širini'],
  fitPage: ['Fit page', 'Cela strana'],
  preferences: ['Preferences…', 'Podešavanja…'],
  preferencesTitle: ['Preferences', 'Podešavanja'],
  fullscreen: ['Full screen', 'Ceo ekran'],
  quit: ['Quit', 'Izađi'],
  menu: ['More', 'Još'],
  nextPart: ['Next part of the window', 'Sledeći deo prozora'],
  previousPart: ['Previous part of the window', 'Prethodni deo prozora'],
  nextTab: ['Next document', 'Sledeći dokument'],
  previousTab: ['Previous document', 'Prethodni dokument'],

  tabs: ['Open documents', 'Otvoreni dokumenti'],
  allTabs: ['All open files', 'Sve otvorene datoteke'],
  startPage: ['Start page', 'Početna strana'],
  pageNumber: ['Page number', 'Broj strane'],
  ofPages: (count: number) => [`of ${count}`, `od ${count}`],
  zoomTo: ['Zoom', 'Uvećanje'],
  percent: ['%', ' %'],
  working: ['Working…', 'U toku…'],

  welcome: ['Open a PDF to get started', 'Otvorite PDF za početak'],
  welcomeHint: [
    'Choose a PDF, Word, Excel or PowerPoint file, or drop it anywhere on this window.',
    'Izaberite PDF, Word, Excel ili PowerPoint datoteku ili je prevucite bilo gde na ovaj prozor.',
  ],
  dropToOpen: ['Drop to open', 'Pustite da biste otvorili'],
  recent: ['Recent', 'Nedavno'],
  noRecent: ['Files you open appear here.', 'Ovde se pojavljuju datoteke koje otvorite.'],
  removeRecent: ['Remove from this list', 'Ukloni sa spiska'],

  opening: (name: string) => [`Opening ${name}`, `Otvaranje: ${name}`],
  unsaved: ['Unsaved changes', 'Nesačuvane izmene'],
  continued: [
    'The window had to start anew. Your documents and changes are still here.',
    'Prozor je morao ponovo da se pokrene. Dokumenti i izmene su i dalje tu.',
  ],

  language: ['Language', 'Jezik'],
  defaultProgram: ['Default program for PDF files', 'Podrazumevani program za PDF datoteke'],
  isDefault: ['PDF files open in OrvanPDF.', 'PDF datoteke se otvaraju u programu OrvanPDF.'],
  makeDefault: ['Open PDF files in OrvanPDF', 'Otvaraj PDF datoteke u programu OrvanPDF'],
});
