import { englishCount, formatNumber, serbianCount, texts } from '../../language/language';

export const text = texts({
  title: ['Recognise text', 'Prepoznaj tekst'],
  offer: [
    'This is a scan: its text cannot be searched, copied or changed yet.',
    'Ovo je skenirano: tekst još ne može da se pretražuje, kopira ni menja.',
  ],
  missingProgram: [
    'This needs the program Tesseract, which is not installed. Install the package “tesseract-ocr” and open this tool again.',
    'Za ovo je potreban program Tesseract, koji nije instaliran. Instalirajte paket „tesseract-ocr“ i ponovo otvorite ovaj alat.',
  ],

  pages: ['Pages', 'Strane'],
  allPages: (count: number) => [
    count === 1 ? 'All (1 page)' : `All ${formatNumber(count)} pages`,
    `Sve (${serbianCount(count, 'strana', 'strane', 'strana')})`,
  ],
  thisPage: (number: number) => [`This page (${number})`, `Ova strana (${number})`],
  somePages: ['Some pages', 'Neke strane'],
  whichPages: ['Which ones', 'Koje'],
  counting: ['Looking for scans…', 'Traže se skenirane strane…'],
  scans: [
    (scans: number, pages: number) =>
      scans === 0
        ? 'There is no scan without text among them.'
        : scans === pages
          ? englishCount(scans, 'scan without text', 'scans without text')
          : `${englishCount(scans, 'is a scan', 'are scans')} without text.`,
    (scans: number) =>
      scans === 0
        ? 'Među njima nema skeniranih strana bez teksta.'
        : `${serbianCount(scans, 'skenirana strana', 'skenirane strane', 'skeniranih strana')} bez teksta.`,
  ],

  language: ['Language of the text', 'Jezik teksta'],
  alsoIn: ['Also in', 'I na jeziku'],
  noOther: ['No other language', 'Nijedan drugi'],
  addLanguage: ['Add a language…', 'Dodaj jezik…'],
  languageFiles: ['Language data for Tesseract', 'Podaci o jeziku za Tesseract'],

  output: ['Afterwards the text is', 'Tekst posle toga'],
  searchable: ['Searchable, and straight', 'Može da se pretražuje i stoji pravo'],
  searchableHint: [
    'The pages look as before. Crooked and turned scans are put straight.',
    'Strane izgledaju kao pre. Krivo i okrenuto skenirane se ispravljaju.',
  ],
  exact: ['Searchable, nothing else', 'Samo može da se pretražuje'],
  exactHint: ['The scans stay exactly as they are.', 'Skenirane slike ostaju tačno onakve kakve jesu.'],
  editable: ['Editable', 'Može da se menja'],
  editableHint: [
    'Typed letters take the place of the scanned ones and may look different.',
    'Umesto skeniranih dolaze otkucana slova, koja mogu drugačije da izgledaju.',
  ],
  resolution: ['Resolution of the scans', 'Rezolucija skeniranih slika'],
  asItIs: ['As it is', 'Kakva jeste'],
  atMost: (dots: number) => [
    `At most ${dots} dpi, for a smaller file`,
    `Najviše ${dots} dpi, za manju datoteku`,
  ],

  progress: (done: number, total: number) => [
    `Recognising text: ${formatNumber(done)} of ${englishCount(total, 'page')} done.`,
    `Prepoznaje se tekst: gotovo ${formatNumber(done)} od ${serbianCount(total, 'strane', 'strane', 'strana')}.`,
  ],
  changesWait: [
    'Go on reading; changes and saving wait until it is finished.',
    'Čitajte dalje; izmene i čuvanje čekaju dok se ne završi.',
  ],
  cancel: ['Cancel', 'Odustani'],
  cancelled: [
    'Text recognition was cancelled. The document is as it was.',
    'Prepoznavanje teksta je prekinuto. Dokument je ostao kakav je bio.',
  ],
  recognized: (count: number) => [
    `Text recognised on ${englishCount(count, 'page')}.`,
    `Tekst je prepoznat na ${serbianCount(count, 'strani', 'strane', 'strana')}.`,
  ],
  hadText: (count: number) => [
    `${englishCount(count, 'page')} had text already.`,
    `${serbianCount(count, 'strana je već imala', 'strane su već imale', 'strana je već imalo')} tekst.`,
  ],
  empty: (count: number) => [
    `No text was found on ${englishCount(count, 'page')}.`,
    `Na ${serbianCount(count, 'strani', 'strane', 'strana')} nije nađen tekst.`,
  ],
  mayBeMisread: [
    'Some words of this scan may have been read wrongly.',
    'Neke reči ovog skeniranog dokumenta su možda pogrešno pročitane.',
  ],
  check: (count: number) => [
    `Check ${englishCount(count, 'doubtful word')}`,
    `Proveri ${serbianCount(count, 'sumnjivu reč', 'sumnjive reči', 'sumnjivih reči')}`,
  ],
  correct: (word: string) => [`Correct “${word}”`, `Ispravi „${word}“`],
  readAs: ['Read as', 'Pročitano kao'],
  correctionHint: [
    'You correct what is searched and copied. The scan stays as it is.',
    'Ispravljate ono što se pretražuje i kopira. Skenirana slika ostaje ista.',
  ],
  typedHint: [
    'Enter accepts it. Typed letters then take the place of the scanned ones.',
    'Enter prihvata reč. Umesto skeniranih tada dolaze otkucana slova.',
  ],
  allChecked: ['All doubtful words are checked.', 'Sve sumnjive reči su proverene.'],
  words: ['Doubtful words', 'Sumnjive reči'],
  wordsHint: [
    'Correct what was read wrongly, and empty the field where nothing is written. Enter accepts a word and goes on, Escape finishes.',
    'Ispravite što je pogrešno pročitano, a ispraznite polje gde ništa ne piše. Enter prihvata reč i vodi dalje, Escape završava.',
  ],
  wordOf: (number: number, count: number) => [`Word ${number} of ${count}`, `Reč ${number} od ${count}`],
  done: ['Done', 'Gotovo'],
  failed: (pages: string, count: number) => [
    `Recognition failed on ${count === 1 ? 'page' : 'pages'} ${pages}.`,
    count === 1
      ? `Prepoznavanje nije uspelo na strani ${pages}.`
      : `Prepoznavanje nije uspelo na stranama ${pages}.`,
  ],
});
