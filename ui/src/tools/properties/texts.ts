import { texts } from '../../language/language';

export const text = texts({
  title: ['Properties', 'Svojstva'],
  documentTitle: ['Title', 'Naslov'],
  author: ['Author', 'Autor'],
  subject: ['Subject', 'Tema'],
  keywords: ['Keywords', 'Ključne reči'],
  appliedWithSave: [
    'Changes go into the file when you save it.',
    'Izmene se upisuju u datoteku kada je sačuvate.',
  ],
  protected: [
    'The properties of a protected document cannot be changed.',
    'Svojstva zaštićenog dokumenta ne mogu da se menjaju.',
  ],
  file: ['File', 'Datoteka'],
  folder: ['Folder', 'Fascikla'],
  size: ['Size', 'Veličina'],
  pages: ['Pages', 'Broj strana'],
  pageSize: ['Page size', 'Format strane'],
  version: ['PDF version', 'PDF verzija'],
  created: ['Created', 'Napravljen'],
  modified: ['Modified', 'Izmenjen'],
  creator: ['Created with', 'Program'],
  producer: ['Written by', 'PDF zapisao'],
});
