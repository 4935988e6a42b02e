import type { FailureTexts } from '../failure-text';

// What the system says after the colon of other messages.
export default [
  ['No such file or directory', 'datoteka ili fascikla ne postoji'],
  ['Permission denied', 'nemate dozvolu'],
  ['Not a regular file', 'to nije obična datoteka'],
  ['The file name is not valid', 'ime datoteke nije ispravno'],
  ['No space left on device', 'na disku nema više mesta'],
  ['Read-only file system', 'na ovaj disk ne može da se piše'],
  ['Is a directory', 'to je fascikla'],
  // Why a web page did not come.
  ["the address can't be opened", 'adresa ne može da se otvori'],
  ['its certificate is not valid', 'njen sertifikat nije ispravan'],
  ['it leads to a file of this computer', 'vodi do datoteke na ovom računaru'],
  ['it is neither a page nor a PDF', 'to nije ni veb-strana ni PDF'],
  ['it asks for a password', 'traži lozinku'],
  ['Error resolving “{}”: {}', 'adresa „{}“ nije pronađena'],
  ['Could not connect to {}: {}', 'nema veze sa „{}“'],
  // Why an office file was not converted, or the program for it not installed.
  ['the file is damaged', 'datoteka je oštećena'],
  ['the conversion produced no output', 'program za pretvaranje nije napravio PDF'],
  ['Error: source file could not be loaded', 'datoteka ne može da se otvori'],
  ['no server is set', 'nijedan server nije podešen'],
  // Two sentences that the program puts together.
  [
    '{} Redacting part of it would have meant removing the whole image, so this redaction was refused instead.\n\n{}',
    '{} Zacrnjivanjem njenog dela uklonila bi se cela slika, pa je zacrnjivanje odbijeno.\n\n{}',
  ],
  // Why hidden layers stay.
  [
    'the document carries alternate layer configurations, and a layer this one hides may be shown by another',
    'dokument ima više rasporeda slojeva, pa drugi raspored može da prikaže sloj koji je u ovom skriven',
  ],
  [
    'an automatic-state rule can show one of these layers when the document is printed or exported',
    'neki od ovih slojeva se sam prikazuje kad se dokument štampa ili izvozi',
  ],
  [
    '{} is named by a layer visibility expression, whose policy OrvanPDF does not read',
    '{} zavisi od izraza za vidljivost slojeva, koji OrvanPDF ne čita',
  ],
  [
    '{} is named by an object that is itself marked as optional content',
    '{} pripada objektu koji je i sam označen kao deo sloja',
  ],
  [
    '{} is named by a place OrvanPDF does not know how to rewrite',
    '{} se pominje na mestu koje OrvanPDF ne ume da izmeni',
  ],
  [
    '{} is named from a stream OrvanPDF does not rewrite, so it cannot prove the ranges that stream opens were cut',
    '{} se pominje u sadržaju koji OrvanPDF ne menja, pa nije sigurno da bi sve bilo uklonjeno',
  ],
  ['the layer {}', 'sloj {}'],
  [
    'OrvanPDF could not read the contents of page {}, so it cannot prove which parts of it belong to a layer',
    'sadržaj strane {} nije mogao da se pročita, pa nije sigurno koji delovi pripadaju sloju',
  ],
  [
    'the marked-content ranges on page {} do not pair up, so OrvanPDF cannot tell where a layer ends',
    'označeni delovi na strani {} nemaju i početak i kraj, pa se ne zna gde se sloj završava',
  ],
  [
    'a marked range on page {} does not name a layer the page declares, so OrvanPDF cannot tell whose it is',
    'označeni deo na strani {} ne pominje nijedan sloj te strane, pa se ne zna čiji je',
  ],
  [
    'a hidden range on page {} changes the graphics state around it, so removing it would move or reveal content that is not part of the layer',
    'skriveni deo na strani {} utiče na ono oko sebe, pa bi uklanjanje pomerilo ili otkrilo sadržaj koji ne pripada sloju',
  ],
] satisfies FailureTexts;
