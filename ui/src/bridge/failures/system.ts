import type { FailureTexts } from '../failure-text';

// What the system says after the colon of other messages.
export default [
  [
    'File error: No such file or directory',
    'Datoteka ili fascikla ne postoji.',
    'There is no such file or folder.',
  ],
  ['File error: Permission denied', 'Nemate dozvolu za to.', 'You have no permission for that.'],
  [
    'No such file or directory',
    'datoteka ili fascikla ne postoji',
    'there is no such file or folder',
  ],
  ['Permission denied', 'nemate dozvolu', 'you have no permission'],
  ['Not a regular file', 'to nije obična datoteka', 'this is no ordinary file'],
  ['The file name is not valid', 'ime datoteke nije ispravno', 'the file name cannot be used'],
  ['No space left on device', 'disk je pun', 'the disk is full'],
  ['Read-only file system', 'na ovaj disk ne može da se čuva', 'nothing can be saved on this disk'],
  ['Is a directory', 'to je fascikla', 'this is a folder'],
  // Why a web page did not come.
  ["the address can't be opened", 'adresa ne može da se otvori'],
  ['its certificate is not valid', 'njen sertifikat nije ispravan'],
  ['it leads to a file of this computer', 'vodi do datoteke na ovom računaru'],
  ['it is neither a page nor a PDF', 'to nije ni veb-strana ni PDF'],
  ['it asks for a password', 'traži lozinku'],
  ['Error resolving “{}”: {}', 'adresa „{}“ nije pronađena', 'the address “{}” was not found'],
  ['Could not connect to {}: {}', 'nema veze sa „{}“', '“{}” cannot be reached'],
  // Why an office file was not converted, or the program for it not installed.
  ['the file is damaged', 'datoteka je oštećena'],
  [
    'the conversion produced no output',
    'program za pretvaranje nije napravio PDF',
    'the converter made no PDF',
  ],
  [
    'Error: source file could not be loaded',
    'datoteka ne može da se otvori',
    'the file cannot be opened',
  ],
  ['no server is set', 'nijedan server nije podešen'],
  // What lies partly under a mark.
  ['Link annotation', 'veza', 'a link'],
  ['Widget annotation', 'polje obrasca', 'a form field'],
  ['Text annotation', 'beleška', 'a note'],
  ['Highlight annotation', 'istaknut tekst', 'a highlight'],
  ['FreeText annotation', 'upisan tekst', 'typed text'],
  ['Stamp annotation', 'pečat ili slika', 'a stamp or picture'],
  ['{} annotation', 'crtež', 'a drawing'],
  // Two sentences that the program puts together.
  [
    '{} Redacting part of it would have meant removing the whole image, so this redaction was refused instead.\n\n{}',
    '{} {}',
    '{} {}',
  ],
  // Why hidden layers stay.
  [
    'the document carries alternate layer configurations, and a layer this one hides may be shown by another',
    'dokument može da se prikaže na više načina, a na drugi način se možda vide',
    'the document can be shown in more than one way, and another way may show them',
  ],
  [
    'an automatic-state rule can show one of these layers when the document is printed or exported',
    'neki se pojavljuju kad se dokument štampa',
    'some of them appear when the document is printed',
  ],
  [
    '{} is named by a layer visibility expression, whose policy OrvanPDF does not read',
    '{} je povezan sa drugim sadržajem',
    '{} is bound up with other contents',
  ],
  [
    '{} is named by an object that is itself marked as optional content',
    '{} je povezan sa drugim sadržajem',
    '{} is bound up with other contents',
  ],
  [
    '{} is named by a place OrvanPDF does not know how to rewrite',
    '{} je povezan sa drugim sadržajem',
    '{} is bound up with other contents',
  ],
  [
    '{} is named from a stream OrvanPDF does not rewrite, so it cannot prove the ranges that stream opens were cut',
    '{} je povezan sa drugim sadržajem',
    '{} is bound up with other contents',
  ],
  ['the layer {}', 'sloj {}'],
  [
    'OrvanPDF could not read the contents of page {}, so it cannot prove which parts of it belong to a layer',
    'strana {} nije mogla da se pročita cela',
    'page {} could not be read whole',
  ],
  [
    'the marked-content ranges on page {} do not pair up, so OrvanPDF cannot tell where a layer ends',
    'ne zna se šta im pripada na strani {}',
    'nobody can tell what belongs to them on page {}',
  ],
  [
    'a marked range on page {} does not name a layer the page declares, so OrvanPDF cannot tell whose it is',
    'ne zna se šta im pripada na strani {}',
    'nobody can tell what belongs to them on page {}',
  ],
  [
    'a hidden range on page {} changes the graphics state around it, so removing it would move or reveal content that is not part of the layer',
    'bez njih bi strana {} izgledala drugačije',
    'without them, page {} would look different',
  ],
] satisfies FailureTexts;
