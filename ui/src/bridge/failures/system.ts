import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

/** Codes of the programs that come with smart cards, where people can do the same about each. */
const cardErrors = (words: [english: string, serbian: string], codes: string) =>
  alike(words, ...codes.split(' ').map((code) => `CKR_${code}`));

// What the system says after the colon of other messages.
export default {
  'File error: No such file or directory': [
    'There is no such file or folder.',
    'Datoteka ili fascikla ne postoji.',
  ],
  'File error: Permission denied': ['You have no permission for that.', 'Nemate dozvolu za to.'],
  'No such file or directory': ['there is no such file or folder', 'datoteka ili fascikla ne postoji'],
  'Permission denied': ['you have no permission', 'nemate dozvolu'],
  'Not a regular file': ['this is no ordinary file', 'to nije obična datoteka'],
  'The file name is not valid': ['the file name cannot be used', 'ime datoteke nije ispravno'],
  'No space left on device': ['the disk is full', 'disk je pun'],
  'Read-only file system': ['nothing can be saved on this disk', 'na ovaj disk ne može da se čuva'],
  'Is a directory': ['this is a folder', 'to je fascikla'],
  // The marks are for programs; what follows them says it all.
  '[preflight-recheck] {}': ['{}', '{}'],
  'Signing failed: CMS error: CMS builder error: signing failed: signing operation failed: {}': ['{}', '{}'],
  // Why a card did not do it.
  ...cardErrors(
    [
      'the card or its reader does not work as it should. Take the card out, insert it again, and try once more.',
      'kartica ili čitač ne rade kako treba. Izvadite karticu, ubacite je ponovo i pokušajte još jednom.',
    ],
    'DEVICE_ERROR DEVICE_MEMORY GENERAL_ERROR FUNCTION_FAILED HOST_MEMORY',
  ),
  ...cardErrors(
    [
      'the card is no longer in the reader. Insert it and try again.',
      'kartica više nije u čitaču. Ubacite je i pokušajte ponovo.',
    ],
    'DEVICE_REMOVED TOKEN_NOT_PRESENT SESSION_CLOSED SESSION_HANDLE_INVALID SLOT_ID_INVALID',
  ),
  ...cardErrors(
    [
      'the card was not recognised. Check that it is inserted the right way, and that its program is installed.',
      'kartica nije prepoznata. Proverite da li je dobro ubačena i da li je njen program instaliran.',
    ],
    'TOKEN_NOT_RECOGNIZED',
  ),
  ...cardErrors(
    [
      'another program is using the card. Close it and try again.',
      'karticu koristi drugi program. Zatvorite ga i pokušajte ponovo.',
    ],
    'SESSION_COUNT USER_ALREADY_LOGGED_IN OPERATION_ACTIVE CANT_LOCK',
  ),
  ...cardErrors(
    [
      'this key of the card is not made for signing documents. Choose another certificate.',
      'ovaj ključ na kartici nije za potpisivanje dokumenata. Izaberite drugi sertifikat.',
    ],
    'MECHANISM_INVALID KEY_TYPE_INCONSISTENT KEY_FUNCTION_NOT_PERMITTED FUNCTION_NOT_SUPPORTED DATA_LEN_RANGE',
  ),
  ...cardErrors(
    ['it was cancelled on the card reader.', 'odustalo se na čitaču kartica.'],
    'CANCEL FUNCTION_CANCELED FUNCTION_REJECTED',
  ),
  ...cardErrors(['the PIN is wrong.', 'PIN nije tačan.'], 'PIN_INCORRECT'),
  ...cardErrors(['the card is locked.', 'kartica je zaključana.'], 'PIN_LOCKED'),
  ...cardErrors(['the card takes no such PIN.', 'kartica ne prima takav PIN.'], 'PIN_INVALID PIN_LEN_RANGE'),
  ...cardErrors(
    [
      'the PIN must be set or changed first, with the program that came with the card.',
      'PIN prvo mora da se postavi ili promeni, programom koji ste dobili uz karticu.',
    ],
    'PIN_EXPIRED USER_PIN_NOT_INITIALIZED',
  ),
  ...cardErrors(
    ['the card asks for its PIN again. Try once more.', 'kartica ponovo traži PIN. Pokušajte još jednom.'],
    'USER_NOT_LOGGED_IN',
  ),
  ...cardErrors(
    [
      'the program for this card has a fault. Start OrvanPDF again, or install a newer program for the card.',
      'program za ovu karticu ima grešku. Pokrenite OrvanPDF ponovo, ili instalirajte noviji program za karticu.',
    ],
    'ARGUMENTS_BAD CRYPTOKI_NOT_INITIALIZED',
  ),
  'PKCS#11 error {}': [
    'the program for this card reports error {}. Take the card out, insert it again, and try once more.',
    'program za ovu karticu javlja grešku {}. Izvadite karticu, ubacite je ponovo i pokušajte još jednom.',
  ],
  // Why a web page did not come.
  "the address can't be opened": 'adresa ne može da se otvori',
  'its certificate is not valid': 'njen sertifikat nije ispravan',
  'it leads to a file of this computer': 'vodi do datoteke na ovom računaru',
  'it is neither a page nor a PDF': 'to nije ni veb-strana ni PDF',
  'it asks for a password': 'traži lozinku',
  'Error resolving “{}”: {}': ['the address “{}” was not found', 'adresa „{}“ nije pronađena'],
  'Could not connect to {}: {}': ['“{}” cannot be reached', 'nema veze sa „{}“'],
  // Why an office file was not converted, or the program for it not installed.
  'the file is damaged': 'datoteka je oštećena',
  'the conversion produced no output': [
    'the converter made no PDF',
    'program za pretvaranje nije napravio PDF',
  ],
  'Error: source file could not be loaded': ['the file cannot be opened', 'datoteka ne može da se otvori'],
  'no server is set': 'nijedan server nije podešen',
  // What lies partly under a mark.
  'Link annotation': ['a link', 'veza'],
  'Widget annotation': ['a form field', 'polje obrasca'],
  'Text annotation': ['a note', 'beleška'],
  'Highlight annotation': ['a highlight', 'istaknut tekst'],
  'FreeText annotation': ['typed text', 'upisan tekst'],
  'Stamp annotation': ['a stamp or picture', 'pečat ili slika'],
  '{} annotation': ['a drawing', 'crtež'],
  // Two sentences that the program puts together.
  '{} Redacting part of it would have meant removing the whole image, so this redaction was refused instead.\n\n{}':
    ['{} {}', '{} {}'],
  // Why hidden layers stay.
  'the document carries alternate layer configurations, and a layer this one hides may be shown by another': [
    'the document can be shown in more than one way, and another way may show them',
    'dokument može da se prikaže na više načina, a na drugi način se možda vide',
  ],
  'an automatic-state rule can show one of these layers when the document is printed or exported': [
    'some of them appear when the document is printed',
    'neki se pojavljuju kad se dokument štampa',
  ],
  ...alike(
    ['{} is bound up with other contents', '{} je povezan sa drugim sadržajem'],
    '{} is named by a layer visibility expression, whose policy OrvanPDF does not read',
    '{} is named by an object that is itself marked as optional content',
    '{} is named by a place OrvanPDF does not know how to rewrite',
    '{} is named from a stream OrvanPDF does not rewrite, so it cannot prove the ranges that stream opens were cut',
  ),
  'the layer {}': 'sloj {}',
  'OrvanPDF could not read the contents of page {}, so it cannot prove which parts of it belong to a layer': [
    'page {} could not be read whole',
    'strana {} nije mogla da se pročita cela',
  ],
  ...alike(
    ['nobody can tell what belongs to them on page {}', 'ne zna se šta im pripada na strani {}'],
    'the marked-content ranges on page {} do not pair up, so OrvanPDF cannot tell where a layer ends',
    'a marked range on page {} does not name a layer the page declares, so OrvanPDF cannot tell whose it is',
  ),
} satisfies FailureTexts;
