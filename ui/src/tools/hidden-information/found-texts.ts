import { failureText } from '../../bridge/failure-text';
import type { HiddenFinding } from '../../bridge/redaction';
import { language } from '../../language/language';
import { formatPdfDate } from '../../language/pdf-date';

// The program tells what it has found in English: how much, a few examples, and often a remark.

/** Remarks at the end of a finding, with their Serbian form. */
const remarks: [english: string, serbian: string][] = [
  [
    'Covers the /Info dictionary and every XMP packet.',
    'Obuhvata svojstva dokumenta i sve XMP podatke.',
  ],
  [
    'Attached files are removed whole; hidden data INSIDE an attached PDF is not examined — save it out and run this on it.',
    'Priložene datoteke se uklanjaju cele. Skriveni podaci UNUTAR priloženog PDF-a nisu pregledani: sačuvajte ga zasebno i pregledajte ga tamo.',
  ],
  [
    'Bookmark titles describe the document and are removed with the whole outline.',
    'Nazivi obeleživača govore o dokumentu i uklanjaju se svi zajedno.',
  ],
  [
    'OrvanPDF cannot confirm any of these IS a search index — they are the carriers one is stored in, and are also where producers keep ordinary private data. Any file listed here is also counted under attachments.',
    'Nije sigurno da je išta od toga indeks za pretragu: tu se on čuva, ali tu programi drže i obične svoje podatke. Datoteke navedene ovde broje se i među priloženim.',
  ],
  [
    "These pages are not scans, so the text has no OCR purpose. Only render modes 3 and 7 are detected: white-on-white text, text under an opaque image, and text drawn inside an annotation's appearance stream are NOT found.",
    'Ove strane nisu skenirane, pa tekst ne služi za pretragu skena. Beo tekst na belom, tekst ispod neprovidne slike i tekst u izgledu beleške se NE nalaze.',
  ],
  [
    "OrvanPDF finds these but cannot remove them: the pass that destroys invisible text rewrites the page's own content stream, and a form is a separate stream other pages may share.",
    'Ovo može da se nađe, ali ne i da se ukloni: stoji u zasebnom delu, koji možda koriste i druge strane.',
  ],
  [
    "Removing it makes those pages unsearchable again and changes nothing on screen. OrvanPDF's own OCR writes an unmarked layer, so this is identified by the shape of the page, not by who produced it.",
    'Bez njega te strane ne bi više mogle da se pretražuju, a na ekranu se ništa ne bi promenilo. Prepoznaje se po izgledu strane, a ne po tome ko ga je napravio.',
  ],
  [
    'Removing them cuts the marked ranges out of the streams that draw them and drops the layer definitions with them.',
    'Uklanjaju se zajedno sa svime što je na njima nacrtano.',
  ],
  [
    "Cropping only moves the visible box — everything outside it is still in the file and can be recovered by widening the box again. OrvanPDF's own Crop tool works this way too.",
    'Isecanje samo pomera vidljivi okvir: sve van njega je i dalje u datoteci i može da se vrati. Tako radi i isecanje u programu OrvanPDF.',
  ],
  [
    'Removing field actions also removes calculated fields: a form that adds up its own totals will stop doing so.',
    'Sa radnjama polja nestaju i računanja: obrazac koji sam sabira više to neće raditi.',
  ],
  [
    'This document also carries an XFA form. Like Acrobat, OrvanPDF cannot examine XFA data — the /XFA packet is reported as a carrier, and what is inside it was not read.',
    'Dokument sadrži i XFA obrazac. Navedeno je samo da postoji, a njegov sadržaj nije pročitan.',
  ],
  [
    'Two objects whose boxes overlap are almost never hiding one another — deciding that needs paint order, opacity, blend mode and clipping, and a wrong answer here would delete something you can see. Acrobat ships a preference to skip this category for the same reason.',
    'Dva objekta koja se preklapaju gotovo nikad ne skrivaju jedan drugi, a pogrešan odgovor bi obrisao nešto što se vidi.',
  ],
];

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
  [/^page (\d+)$/, 'strana $1'],
  [/^page (\d+): (\d+)% hidden$/, 'strana $1: skriveno $2%'],
  [/^content confirmed outside$/, 'van okvira sigurno ima sadržaja'],
  [/^(\/PieceInfo .*) \(document\)$/, '$1 (dokument)'],
  [/^(\/PieceInfo .*) \(page (\d+)\)$/, '$1 (strana $2)'],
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
  [/^Not checked\.$/, () => 'Nije provereno.'],
  [/^(\d+) [^(]+ \((.*)\)\.$/s, (count, list) => `Ukupno ${count} (${inSerbian(list!)}).`],
];

function foundInSerbian(found: string) {
  for (const [pattern, serbian] of findings) {
    const match = pattern.exec(found);
    if (match) return serbian(...match.slice(1));
  }
  return failureText(found);
}

/** Dates as the file writes them tell nobody anything. */
const withDates = (found: string) =>
  found.replace(/(?<=(?:CreationDate|ModDate): )(?:D:)?\d{14}[-+Z\d']*/g, (date) => formatPdfDate(date)!);

/** What was found, and what there is to know about it, in the user's language. */
export function describeFinding({ detail }: HiddenFinding) {
  const remark = remarks.find(([english]) => detail.endsWith(english));
  const found = withDates(remark ? detail.slice(0, -remark[0].length).trim() : detail);
  if (language.value !== 'sr') return { found, remark: remark?.[0] };
  return { found: found && foundInSerbian(found), remark: remark?.[1] };
}
