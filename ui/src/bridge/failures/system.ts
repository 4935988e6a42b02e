import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

/** Codes of the programs that come with smart cards, where people can do the same about each. */
const cardErrors = (codes: string, serbian: string, plain: string) =>
  codes.split(' ').map((code): FailureTexts[number] => [`CKR_${code}`, serbian, plain]);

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
  // The marks are for programs; what follows them says it all.
  ['[preflight-recheck] {}', '{}', '{}'],
  [
    'Signing failed: CMS error: CMS builder error: signing failed: signing operation failed: {}',
    '{}',
    '{}',
  ],
  // Why a card did not do it.
  ...cardErrors(
    'DEVICE_ERROR DEVICE_MEMORY GENERAL_ERROR FUNCTION_FAILED HOST_MEMORY',
    'kartica ili čitač ne rade kako treba. Izvadite karticu, ubacite je ponovo i pokušajte još jednom.',
    'the card or its reader does not work as it should. Take the card out, insert it again, and try once more.',
  ),
  ...cardErrors(
    'DEVICE_REMOVED TOKEN_NOT_PRESENT SESSION_CLOSED SESSION_HANDLE_INVALID SLOT_ID_INVALID',
    'kartica više nije u čitaču. Ubacite je i pokušajte ponovo.',
    'the card is no longer in the reader. Insert it and try again.',
  ),
  ...cardErrors(
    'TOKEN_NOT_RECOGNIZED',
    'kartica nije prepoznata. Proverite da li je dobro ubačena i da li je njen program instaliran.',
    'the card was not recognised. Check that it is inserted the right way, and that its program is installed.',
  ),
  ...cardErrors(
    'SESSION_COUNT USER_ALREADY_LOGGED_IN OPERATION_ACTIVE CANT_LOCK',
    'karticu koristi drugi program. Zatvorite ga i pokušajte ponovo.',
    'another program is using the card. Close it and try again.',
  ),
  ...cardErrors(
    'MECHANISM_INVALID KEY_TYPE_INCONSISTENT KEY_FUNCTION_NOT_PERMITTED FUNCTION_NOT_SUPPORTED DATA_LEN_RANGE',
    'ovaj ključ na kartici nije za potpisivanje dokumenata. Izaberite drugi sertifikat.',
    'this key of the card is not made for signing documents. Choose another certificate.',
  ),
  ...cardErrors(
    'CANCEL FUNCTION_CANCELED FUNCTION_REJECTED',
    'odustalo se na čitaču kartica.',
    'it was cancelled on the card reader.',
  ),
  ...cardErrors('PIN_INCORRECT', 'PIN nije tačan.', 'the PIN is wrong.'),
  ...cardErrors('PIN_LOCKED', 'kartica je zaključana.', 'the card is locked.'),
  ...cardErrors(
    'PIN_INVALID PIN_LEN_RANGE',
    'kartica ne prima takav PIN.',
    'the card takes no such PIN.',
  ),
  ...cardErrors(
    'PIN_EXPIRED USER_PIN_NOT_INITIALIZED',
    'PIN prvo mora da se postavi ili promeni, programom koji ste dobili uz karticu.',
    'the PIN must be set or changed first, with the program that came with the card.',
  ),
  ...cardErrors(
    'USER_NOT_LOGGED_IN',
    'kartica ponovo traži PIN. Pokušajte još jednom.',
    'the card asks for its PIN again. Try once more.',
  ),
  ...cardErrors(
    'ARGUMENTS_BAD CRYPTOKI_NOT_INITIALIZED',
    'program za ovu karticu ima grešku. Pokrenite OrvanPDF ponovo, ili instalirajte noviji program za karticu.',
    'the program for this card has a fault. Start OrvanPDF again, or install a newer program for the card.',
  ),
  [
    'PKCS#11 error {}',
    'program za ovu karticu javlja grešku {}. Izvadite karticu, ubacite je ponovo i pokušajte još jednom.',
    'the program for this card reports error {}. Take the card out, insert it again, and try once more.',
  ],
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
  ...alike(
    '{} je povezan sa drugim sadržajem',
    '{} is bound up with other contents',
    '{} is named by a layer visibility expression, whose policy OrvanPDF does not read',
    '{} is named by an object that is itself marked as optional content',
    '{} is named by a place OrvanPDF does not know how to rewrite',
    '{} is named from a stream OrvanPDF does not rewrite, so it cannot prove the ranges that stream opens were cut',
  ),
  ['the layer {}', 'sloj {}'],
  [
    'OrvanPDF could not read the contents of page {}, so it cannot prove which parts of it belong to a layer',
    'strana {} nije mogla da se pročita cela',
    'page {} could not be read whole',
  ],
  ...alike(
    'ne zna se šta im pripada na strani {}',
    'nobody can tell what belongs to them on page {}',
    'the marked-content ranges on page {} do not pair up, so OrvanPDF cannot tell where a layer ends',
    'a marked range on page {} does not name a layer the page declares, so OrvanPDF cannot tell whose it is',
  ),
] satisfies FailureTexts;
