import { englishCount, serbianCount, texts } from '../language/language';

export const text = texts({
  enlarge: ['Organise pages', 'Uredi strane'],
  selected: (count: number) => [`${count} selected`, `Izabrano: ${count}`],
  rotateLeft: ['Rotate left', 'Rotiraj ulevo'],
  rotateRight: ['Rotate right', 'Rotiraj udesno'],
  insertBlank: ['Blank page', 'Prazna strana'],
  insertFile: ['Insert file…', 'Umetni…'],
  replace: ['Replace…', 'Zameni…'],
  extract: ['Extract…', 'Izdvoji…'],
  split: ['Split…', 'Podeli…'],
  moveToStart: ['Move towards the start', 'Pomeri ka početku'],
  moveToEnd: ['Move towards the end', 'Pomeri ka kraju'],
  more: ['More for pages', 'Još za strane'],
  notInserted: (name: string, reason: string) => [
    `“${name}” was not inserted. ${reason}`,
    `„${name}“ nije umetnut. ${reason}`,
  ],
  replaced: (pages: string, count: number) => [
    `${/^\d+$/.test(pages) ? `Page ${pages} was` : `Pages ${pages} were`} replaced by ${englishCount(count, 'page')}.`,
    `${/^\d+$/.test(pages) ? `Strana ${pages} je zamenjena` : `Strane ${pages} su zamenjene`}. Novih strana: ${count}.`,
  ],
  inserted: (count: number, place: number) => [
    `${englishCount(count, 'page')} inserted after page ${place}.`,
    `${serbianCount(count, 'strana umetnuta', 'strane umetnute', 'strana umetnuto')} posle strane ${place}.`,
  ],
  endsStandardsClaim: [
    'The document no longer says that it is PDF/A or PDF/UA: nobody has checked that with the new pages.',
    'U dokumentu više ne piše da je PDF/A ili PDF/UA: sa novim stranama to niko nije proverio.',
  ],
  selectFirst: ['Select pages first.', 'Prvo izaberite strane.'],
  selectNeighbours: ['Select pages that stand side by side.', 'Izaberite strane koje stoje jedna do druge.'],
  extracted: (count: number, name: string) => [
    `${englishCount(count, 'page')} saved as “${name}”.`,
    `${serbianCount(count, 'strana sačuvana', 'strane sačuvane', 'strana sačuvano')} kao „${name}“.`,
  ],
});
