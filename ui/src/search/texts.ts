import { englishCount, formatNumber, serbianCount, texts } from '../language/language';

export const text = texts({
  title: ['Search', 'Traži'],
  search: ['Search in the document', 'Traži u dokumentu'],
  next: ['Next place', 'Sledeće mesto'],
  previous: ['Previous place', 'Prethodno mesto'],
  count: (index: number, count: number) => [
    `${formatNumber(index)} of ${formatNumber(count)}`,
    `${formatNumber(index)} od ${formatNumber(count)}`,
  ],
  notFound: ['Not found', 'Nije nađeno'],
  withoutText: [
    'There is no text in this document. It may be a scan.',
    'U ovom dokumentu nema teksta. Možda je skeniran.',
  ],
  recognize: ['Recognise text…', 'Prepoznaj tekst…'],
  fromStart: ['Reached the end, went on from the beginning', 'Posle kraja nastavljeno od početka'],
  fromEnd: ['Reached the beginning, went on from the end', 'Posle početka nastavljeno od kraja'],
  list: ['List of places', 'Spisak mesta'],
  close: ['Close the search', 'Zatvori pretragu'],
  replacement: ['Replace with', 'Zameni sa'],
  replaceAll: ['Replace all', 'Zameni sve'],
  replaced: (count: number) => [
    `${englishCount(count, 'place')} replaced.`,
    `${serbianCount(count, 'mesto zamenjeno', 'mesta zamenjena', 'mesta zamenjeno')}.`,
  ],
  partlyReplaced: (count: number, all: number) => [
    `Only ${formatNumber(count)} of ${formatNumber(all)} places were replaced.`,
    `Zamenjeno je samo ${formatNumber(count)} od ${formatNumber(all)} mesta.`,
  ],
  leftOn: (pages: string) => [`The others are on pages ${pages}.`, `Ostala su na stranama ${pages}.`],
  cannotReplace: [
    'The text in these places cannot be changed.',
    'Tekst na ovim mestima ne može da se menja.',
  ],
  emptyList: [
    'Places where the words stand that you search for will be listed here.',
    'Ovde će biti navedena mesta na kojima stoje reči koje tražite.',
  ],
});
