import { englishCount, formatNumber, serbianCount, texts } from '../../language/language';

export const text = texts(
  {
    title: 'Recognise text',
    offer: 'This is a scan: its text cannot be searched or copied yet.',
    missingProgram:
      'This needs the program Tesseract, which is not installed. Install the package “tesseract-ocr” and open this tool again.',

    pages: 'Pages',
    allPages: (count: number) => (count === 1 ? 'All (1 page)' : `All ${formatNumber(count)} pages`),
    thisPage: (number: number) => `This page (${number})`,
    somePages: 'Some pages',
    whichPages: 'Which ones',
    counting: 'Looking for scans…',
    scans: (scans: number, pages: number) =>
      scans === 0
        ? 'There is no scan without text among them.'
        : scans === pages
          ? englishCount(scans, 'scan without text', 'scans without text')
          : `${englishCount(scans, 'is a scan', 'are scans')} without text.`,

    language: 'Language of the text',
    alsoIn: 'Also in',
    noOther: 'No other language',
    addLanguage: 'Add a language…',
    languageFiles: 'Language data for Tesseract',

    output: 'Afterwards the text is',
    searchable: 'Searchable, and straight',
    searchableHint: 'The pages look as before. Crooked and turned scans are put straight.',
    exact: 'Searchable, nothing else',
    exactHint: 'The scans stay exactly as they are.',
    editable: 'Editable',
    editableHint: 'Typed letters take the place of the scanned ones and may look different.',
    resolution: 'Resolution of the scans',
    asItIs: 'As it is',
    atMost: (dots: number) => `At most ${dots} dpi, for a smaller file`,

    progress: (done: number, total: number) =>
      `Recognising text: ${formatNumber(done)} of ${englishCount(total, 'page')} done.`,
    changesWait: 'Go on reading; changes and saving wait until it is finished.',
    cancel: 'Cancel',
    cancelled: 'Text recognition was cancelled. The document is as it was.',
    recognized: (count: number) => `Text recognised on ${englishCount(count, 'page')}.`,
    hadText: (count: number) => `${englishCount(count, 'page')} had text already.`,
    empty: (count: number) => `${englishCount(count, 'page is', 'pages are')} empty.`,
    check: (count: number) => `Check ${englishCount(count, 'doubtful word')}`,
    correct: (word: string) => `Correct “${word}”`,
    readAs: 'Read as',
    correctionHint: 'The scan stays as it is. You correct what is searched and copied.',
    allChecked: 'All doubtful words are checked.',
    words: 'Doubtful words',
    wordsHint: 
      'Correct what was read wrongly, and empty the field where nothing is written. Enter accepts a word and goes on, Escape finishes.',
    wordsUnfit: 'The pages have changed since: these words can no longer be corrected here.',
    notCorrected: (words: readonly (readonly [read: string, typed: string])[]) => {
      const pairs = words.map(([read, typed]) => `“${read}” to “${typed}”`);
      return `These words could not be corrected: ${pairs.join(', ')}.`;
    },
    wordOf: (number: number, count: number) => `Word ${number} of ${count}`,
    done: 'Done',
    failed: (pages: string, count: number) =>
      `Recognition failed on ${count === 1 ? 'page' : 'pages'} ${pages}.`,
  },
  {
    title: 'Prepoznaj tekst',
    offer: 'Ovo je skenirano: tekst još ne može da se pretražuje ni kopira.',
    missingProgram:
      'Za ovo je potreban program Tesseract, koji nije instaliran. Instalirajte paket „tesseract-ocr“ i ponovo otvorite ovaj alat.',

    pages: 'Strane',
    allPages: (count: number) => `Sve (${serbianCount(count, 'strana', 'strane', 'strana')})`,
    thisPage: (number: number) => `Ova strana (${number})`,
    somePages: 'Neke strane',
    whichPages: 'Koje',
    counting: 'Traže se skenirane strane…',
    scans: (scans: number) =>
      scans === 0
        ? 'Među njima nema skeniranih strana bez teksta.'
        : `${serbianCount(scans, 'skenirana strana', 'skenirane strane', 'skeniranih strana')} bez teksta.`,

    language: 'Jezik teksta',
    alsoIn: 'I na jeziku',
    noOther: 'Nijedan drugi',
    addLanguage: 'Dodaj jezik…',
    languageFiles: 'Podaci o jeziku za Tesseract',

    output: 'Tekst posle toga',
    searchable: 'Može da se pretražuje i stoji pravo',
    searchableHint: 'Strane izgledaju kao pre. Krivo i okrenuto skenirane se ispravljaju.',
    exact: 'Samo može da se pretražuje',
    exactHint: 'Skenirane slike ostaju tačno onakve kakve jesu.',
    editable: 'Može da se menja',
    editableHint: 'Umesto skeniranih dolaze otkucana slova, koja mogu drugačije da izgledaju.',
    resolution: 'Rezolucija skeniranih slika',
    asItIs: 'Kakva jeste',
    atMost: (dots: number) => `Najviše ${dots} dpi, za manju datoteku`,

    progress: (done: number, total: number) =>
      `Prepoznaje se tekst: gotovo ${formatNumber(done)} od ${serbianCount(total, 'strane', 'strane', 'strana')}.`,
    changesWait: 'Čitajte dalje; izmene i čuvanje čekaju dok se ne završi.',
    cancel: 'Odustani',
    cancelled: 'Prepoznavanje teksta je prekinuto. Dokument je ostao kakav je bio.',
    recognized: (count: number) =>
      `Tekst je prepoznat na ${serbianCount(count, 'strani', 'strane', 'strana')}.`,
    hadText: (count: number) =>
      `${serbianCount(count, 'strana je već imala', 'strane su već imale', 'strana je već imalo')} tekst.`,
    empty: (count: number) =>
      `${serbianCount(count, 'strana je prazna', 'strane su prazne', 'strana je prazno')}.`,
    check: (count: number) =>
      `Proveri ${serbianCount(count, 'sumnjivu reč', 'sumnjive reči', 'sumnjivih reči')}`,
    correct: (word: string) => `Ispravi „${word}“`,
    readAs: 'Pročitano kao',
    correctionHint: 'Skenirana slika ostaje ista. Ispravljate ono što se pretražuje i kopira.',
    allChecked: 'Sve sumnjive reči su proverene.',
    words: 'Sumnjive reči',
    wordsHint: 
      'Ispravite što je pogrešno pročitano, a ispraznite polje gde ništa ne piše. Enter prihvata reč i vodi dalje, Escape završava.',
    wordsUnfit: 'Strane su u međuvremenu izmenjene: ove reči više ne mogu ovde da se isprave.',
    notCorrected: (words: readonly (readonly [read: string, typed: string])[]) => {
      const pairs = words.map(([read, typed]) => `„${read}“ u „${typed}“`);
      return `Ove reči nisu mogle da se isprave: ${pairs.join(', ')}.`;
    },
    wordOf: (number: number, count: number) => `Reč ${number} od ${count}`,
    done: 'Gotovo',
    failed: (pages: string, count: number) =>
      count === 1
        ? `Prepoznavanje nije uspelo na strani ${pages}.`
        : `Prepoznavanje nije uspelo na stranama ${pages}.`,
  },
);
