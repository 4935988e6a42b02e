import { englishCount, serbianCount, texts } from '../language/language';

export const text = texts(
  {
    pages: 'Pages',
    page: (number: number) => `Page ${number}`,
    enlarge: 'Organise pages',
    reduce: 'Done',
    selected: (count: number) => `${count} selected`,
    rotateLeft: 'Rotate left',
    rotateRight: 'Rotate right',
    remove: 'Delete',
    duplicate: 'Duplicate',
    insertBlank: 'Blank page',
    insertFile: 'Insert file…',
    replace: 'Replace…',
    extract: 'Extract…',
    split: 'Split…',
    moveToStart: 'Move towards the start',
    moveToEnd: 'Move towards the end',
    more: 'More for pages',
    filesToInsert: 'PDF files and pictures',
    notInserted: (name: string, reason: string) => `“${name}” was not inserted. ${reason}`,
    replaced: (pages: string, count: number) =>
      `${/^\d+$/.test(pages) ? `Page ${pages} was` : `Pages ${pages} were`} replaced by ${englishCount(count, 'page')}.`,
    inserted: (count: number, place: number) =>
      `${englishCount(count, 'page')} inserted after page ${place}.`,
    endsStandardsClaim:
      'The document no longer says that it is PDF/A or PDF/UA: nobody has checked that with the new pages.',
    selectFirst: 'Select pages first.',
    selectNeighbours: 'Select pages that stand side by side.',
    extracted: (count: number, name: string) =>
      `${englishCount(count, 'page')} saved as “${name}”.`,
  },
  {
    pages: 'Strane',
    page: (number: number) => `Strana ${number}`,
    enlarge: 'Uredi strane',
    reduce: 'Gotovo',
    selected: (count: number) => `Izabrano: ${count}`,
    rotateLeft: 'Rotiraj ulevo',
    rotateRight: 'Rotiraj udesno',
    remove: 'Obriši',
    duplicate: 'Udvostruči',
    insertBlank: 'Prazna strana',
    insertFile: 'Umetni…',
    replace: 'Zameni…',
    extract: 'Izdvoji…',
    split: 'Podeli…',
    moveToStart: 'Pomeri ka početku',
    moveToEnd: 'Pomeri ka kraju',
    more: 'Još za strane',
    filesToInsert: 'PDF datoteke i slike',
    notInserted: (name: string, reason: string) => `„${name}“ nije umetnut. ${reason}`,
    replaced: (pages: string, count: number) =>
      `${/^\d+$/.test(pages) ? `Strana ${pages} je zamenjena` : `Strane ${pages} su zamenjene`}. Novih strana: ${count}.`,
    inserted: (count: number, place: number) =>
      `${serbianCount(count, 'strana umetnuta', 'strane umetnute', 'strana umetnuto')} posle strane ${place}.`,
    endsStandardsClaim:
      'U dokumentu više ne piše da je PDF/A ili PDF/UA: sa novim stranama to niko nije proverio.',
    selectFirst: 'Prvo izaberite strane.',
    selectNeighbours: 'Izaberite strane koje stoje jedna do druge.',
    extracted: (count: number, name: string) =>
      `${serbianCount(count, 'strana sačuvana', 'strane sačuvane', 'strana sačuvano')} kao „${name}“.`,
  },
);
