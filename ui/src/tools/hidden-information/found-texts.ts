import { failureText } from '../../bridge/failure-text';
import type { HiddenFinding } from '../../bridge/redaction';
import { inQuotes, language } from '../../language/language';
import { formatPdfDate } from '../../language/pdf-date';

// The program tells what it has found in English: how much, a few examples, and often a remark.

/**
 * Remarks at the end of a finding, and what people read in their place: only what helps them to decide.
 */
const remarks: Record<string, readonly [english: string, serbian: string]> = {
  'Covers the /Info dictionary and every XMP packet.': ['', ''],
  'Attached files are removed whole; hidden data INSIDE an attached PDF is not examined — save it out and run this on it.':
    [
      'Hidden contents of an attached PDF are not checked: save it as a file of its own and look there.',
      'Skriveni podaci u priloženom PDF-u nisu provereni: sačuvajte ga zasebno i pregledajte tamo.',
    ],
  'Bookmark titles describe the document and are removed with the whole outline.': [
    'Bookmarks go all together.',
    'Obeleživači se uklanjaju svi zajedno.',
  ],
  'OrvanPDF cannot confirm any of these IS a search index — they are the carriers one is stored in, and are also where producers keep ordinary private data. Any file listed here is also counted under attachments.':
    [
      'Such data may hold words of the document. Without them it looks the same.',
      'U takvim podacima mogu da budu reči iz dokumenta. Bez njih on izgleda isto.',
    ],
  "These pages are not scans, so the text has no OCR purpose. Only render modes 3 and 7 are detected: white-on-white text, text under an opaque image, and text drawn inside an annotation's appearance stream are NOT found.":
    ['', ''],
  'They have the colour of what is behind them, lie under something, are too small, or their font is missing here. Whoever searches or copies the text finds them. Redaction takes them out.':
    [
      'They have the colour of what is behind them, lie under something, are too small, or their font is missing here. Whoever searches or copies the text finds them. You can black them out.',
      'Iste su boje kao podloga, leže ispod nečega, premale su ili ovde nema njihovog fonta. Ko pretraži ili kopira tekst, naći će ih. Možete da ih zacrnite.',
    ],
  "OrvanPDF finds these but cannot remove them: the pass that destroys invisible text rewrites the page's own content stream, and a form is a separate stream other pages may share.":
    [
      'This text can’t be removed here. Search for its words under “Black out” to take them out.',
      'Ovaj tekst ne može da se ukloni ovde. Potražite njegove reči u alatki „Zacrni“ da biste ih uklonili.',
    ],
  "Removing it makes those pages unsearchable again and changes nothing on screen. OrvanPDF's own OCR writes an unmarked layer, so this is identified by the shape of the page, not by who produced it.":
    [
      'This is the recognised text of scans, with which they can be searched. What you black out goes from it, too.',
      'Ovo je prepoznat tekst skeniranih strana, koji služi za pretragu. Ono što zacrnite nestaje i iz njega.',
    ],
  'Removing them cuts the marked ranges out of the streams that draw them and drops the layer definitions with them.':
    ['All that is drawn on them goes, too.', 'Uklanja se i sve što je na njima nacrtano.'],
  "Cropping only moves the visible box — everything outside it is still in the file and can be recovered by widening the box again. OrvanPDF's own Crop tool works this way too.":
    [
      'What was cropped off is still in the file, and anybody can bring it back.',
      'Ono što je opsečeno je i dalje u datoteci i svako može da ga vrati.',
    ],
  'Programs that read the document out say them in place of pictures.': [
    'They are read out to people who cannot see the pictures.',
    'Čitaju se naglas onima koji ne vide slike.',
  ],
  'What was changed or deleted since can still be read in the file.': [
    'What was changed or deleted since can still be read in the file.',
    'Ono što je kasnije izmenjeno ili obrisano još može da se pročita iz datoteke.',
  ],
  'Removing field actions also removes calculated fields: a form that adds up its own totals will stop doing so.':
    ['A form that calculates will no longer do so.', 'Obrazac koji sam računa više to neće raditi.'],
  'This document also carries an XFA form. Like Acrobat, OrvanPDF cannot examine XFA data — the /XFA packet is reported as a carrier, and what is inside it was not read.':
    [
      'The document has a second form (XFA), whose contents were not checked.',
      'Dokument ima i drugi obrazac (XFA), čiji sadržaj nije proveren.',
    ],
  'Two objects whose boxes overlap are almost never hiding one another — deciding that needs paint order, opacity, blend mode and clipping, and a wrong answer here would delete something you can see. Acrobat ships a preference to skip this category for the same reason.':
    [
      'Whether one thing hides another cannot be told for certain, and a mistake would remove what you can see. What you know of, you can black out.',
      'Ne može pouzdano da se utvrdi da li nešto zaklanja nešto drugo, a greškom bi nestalo ono što se vidi. Ono za šta znate možete da zacrnite.',
    ],
};

/** Parts of a list of examples; what stands in no pattern is from the document. */
const examples: [pattern: RegExp, serbian: string][] = [
  [/^Title: /, 'Naslov: '],
  [/^Author: /, 'Autor: '],
  [/^Author position: /, 'Zvanje autora: '],
  [/^Subject: /, 'Tema: '],
  [/^Keywords: /, 'Ključne reči: '],
  [/^Creator: /, 'Napravljeno u: '],
  [/^Producer: /, 'PDF napravio: '],
  [/^CreationDate: /, 'Napravljeno: '],
  [/^ModDate: /, 'Izmenjeno: '],
  [/^Link destinations: /, 'Odredišta veza: '],
  [/^page (\d+)$/, 'strana $1'],
  [/^page (\d+): (\d+)% hidden$/, 'strana $1: skriveno $2%'],
  [/^page (\d+): (\d+)% of a picture hidden$/, 'strana $1: skriveno $2% slike'],
  [/^Photo: where it was taken$/, 'Fotografija: gde je snimljena'],
  [/^Photo: notes of the camera or of programs$/, 'Fotografija: beleške aparata ili programa'],
  [/^content confirmed outside$/, 'van okvira sigurno ima sadržaja'],
  [/^\/PieceInfo \/?(.*) \(document\)$/, '$1 (dokument)'],
  [/^\/PieceInfo \/?(.*) \(page (\d+)\)$/, '$1 (strana $2)'],
  [/^thumbnail \(page (\d+)\)$/, 'sličica strane $1'],
  [/^(.*) \(index file\)$/, '$1 (indeks)'],
  [/^(.*) \((\d+) bytes\)$/, '$1 ($2 B)'],
  [/^\(unnamed( attachment| layer)?\)/, '(bez naziva)'],
  [/^link to a place in this document$/, 'veza ka mestu u dokumentu'],
  [/^document open action \(JavaScript\)$/, 'skripta pri otvaranju dokumenta'],
  [/^document (\w+) action \(JavaScript\)$/, 'skripta dokumenta ($1)'],
  [/^document script (“.*”) \(JavaScript\)$/, 'skripta dokumenta $1'],
  [/^named document script \(JavaScript\)$/, 'skripta dokumenta'],
  [/^page (\d+) (?:annotation )?(\S+) (?:action|script)(?: \(JavaScript\))?$/, 'strana $1, radnja: $2'],
  [/^field (“.*”) (\S+) script \(JavaScript\)$/, 'polje $1, skripta: $2'],
  [/^bookmark (“.*” )?(\S+) action$/, 'obeleživač $1radnja: $2'],
];

const inSerbian = (list: string) =>
  list
    .split(', ')
    .map((item) => {
      const known = examples.find(([pattern]) => pattern.test(item));
      return known ? item.replace(...known) : item;
    })
    .join(', ');

type Groups = (string | undefined)[];

/** What was found; the heading above it names the kind. */
const findings: [pattern: RegExp, serbian: (...groups: Groups) => string][] = [
  [
    /^(\d+) comments?(?: and markups)?(?: by (.*?))?(?: — (“.*))?\.$/s,
    (count, authors, contents) =>
      `Ukupno ${count}${authors ? `, autor: ${authors}` : ''}${contents ? ` — ${contents}` : ''}.`,
  ],
  [
    /^(\d+) form fields? \((.*)\), (\d+) with a value\.(?: (\d+) of them (?:is|are) a signature field\.)?$/s,
    (count, names, filled, signatures) =>
      `Ukupno ${count} (${inSerbian(names!)}), popunjeno ${filled}.${signatures ? ` Za potpis: ${signatures}.` : ''}`,
  ],
  [
    /^(\d+) invisible text objects? (inside a form )?on (?:1 page|several pages) \((.*?)\)(?: that (?:is|are) scanned images — this is a searchable OCR text layer)?(?: — (.*))?\.$/s,
    (count, _inForm, pages, samples) =>
      `Nevidljivih delova teksta: ${count} (${inSerbian(pages!)})${samples ? ` — ${samples}` : ''}.`,
  ],
  [
    /^(\d+) words? that cannot be seen on (?:1 page|several pages) \((.*?)\) — (.*?)\.(?: (\d+) pages? (?:was|were) not searched .*)?$/s,
    (count, pages, samples, left) =>
      `Reči koje se ne vide: ${count} (${inSerbian(pages!)}) — ${samples}.${left ? ` Nepregledanih strana: ${left}.` : ''}`,
  ],
  [
    /^(\d+) pages? (?:was|were) not searched for words that cannot be seen, as that takes too long\.$/,
    (count) => `Da li ima reči koje se ne vide nije provereno na svim stranama: to bi predugo trajalo. Nepregledanih: ${count}.`,
  ],
  [
    /^OrvanPDF could not read a content stream on (?:1 page|several pages) \((.*?)\) whole/,
    (pages) =>
      `Sadržaj nije mogao da se pročita do kraja (${inSerbian(pages!)}). Ostatak NIJE proveren, pa nevidljiv tekst odatle ne može da se ukloni.`,
  ],
  [
    /^(?:(\d+) links? \((.*?)\))?(?:; )?(?:(\d+) JavaScript or launch actions? \((.*)\))?\.$/s,
    (links, targets, actions, descriptions) =>
      [
        links && `Veza: ${links} (${inSerbian(targets!)})`,
        actions && `Radnji i skripti: ${actions} (${inSerbian(descriptions!)})`,
      ]
        .filter(Boolean)
        .join('; ') + '.',
  ],
  [/^(\d+) earlier versions? of this document\.$/, (count) => `Ranijih verzija: ${count}.`],
  [/^Not checked\.$/, () => 'Nije provereno.'],
  [/^(\d+) [^(]+ \((.*)\)\.$/s, (count, list) => `Ukupno ${count} (${inSerbian(list!)}).`],
];

/** What developers call things, and people do not. */
const plainWords: [pattern: RegExp, words: string][] = [
  [/^(\d+) metadata (values?) /, '$1 $2 '],
  [/^(\d+) private-data carriers? that could hold an embedded index /, '$1 found '],
  [/ invisible text objects? (?:inside a form )?on /, ' pieces of invisible text on '],
  [/^1 pieces /, '1 piece '],
  [/ that (?:is|are) scanned images — this is a searchable OCR text layer/, ''],
  [/(?<=[(,] ?)Creator: /g, 'Created with: '],
  [/(?<=[(,] ?)Producer: /g, 'Written by: '],
  [/(?<=[(,] ?)CreationDate: /g, 'Created: '],
  [/(?<=[(,] ?)ModDate: /g, 'Modified: '],
  [/JavaScript or launch action/, 'automatic action'],
  [/ \(JavaScript\)/g, ''],
  [/\/PieceInfo \/?/g, ''],
  [/^OrvanPDF could not read a content stream on (.*?\)) whole.*$/s, 'Could not be read whole: $1. The rest was not checked.'],
];

const inPlainEnglish = (found: string) =>
  plainWords.reduce((text, [pattern, words]) => text.replace(pattern, words), found);

function foundInSerbian(found: string) {
  for (const [pattern, serbian] of findings) {
    const match = pattern.exec(found);
    if (match) return serbian(...match.slice(1)).replace(/“([^“”]*)”/g, (_, words) => inQuotes(words));
  }
  return failureText(found);
}

/** Dates as the file writes them tell nobody anything. */
const withDates = (found: string) =>
  found.replace(/(?<=(?:CreationDate|ModDate): )(?:D:)?\d{14}[-+Z\d']*/g, (date) => formatPdfDate(date)!);

/** What was found, and what there is to know about it, in the user's language. */
export function describeFinding({ detail }: HiddenFinding) {
  const remark = Object.keys(remarks).find((english) => detail.endsWith(english)) ?? '';
  const found = withDates(detail.slice(0, detail.length - remark.length).trim());
  const [english, serbian] = remarks[remark] ?? [];
  if (language.value !== 'sr') return { found: inPlainEnglish(found), remark: english };
  return { found: found && foundInSerbian(found), remark: serbian };
}
