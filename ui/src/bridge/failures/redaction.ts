import type { FailureTexts } from '../failure-text';

export default [
  ['Could not read the redaction marks.', 'Oznake za zacrnjivanje ne mogu da se pročitaju.'],
  ['Could not save the redaction marks.', 'Oznake za zacrnjivanje nisu sačuvane.'],
  ['Could not remove redacted content.', 'Zacrnjeni sadržaj nije mogao da se ukloni.'],
  [
    'The content of a marked page is damaged, so nobody can tell what lies under the marks. Print the document to a new PDF, and black it out there.',
    'Sadržaj označene strane je oštećen, pa ne može da se utvrdi šta je ispod oznaka. Odštampajte dokument u novi PDF i zacrnite ga tamo.',
  ],
  [
    'A graphic under a mark is damaged or too deeply nested to be taken apart, so this redaction was refused. Print the document to a new PDF, and black it out there.',
    'Crtež ispod oznake je oštećen ili previše složen da bi se rastavio, pa je zacrnjivanje odbijeno. Odštampajte dokument u novi PDF i zacrnite ga tamo.',
  ],
  [
    'A text under a mark is written in a font that does not tell where its letters end, so what follows it could not be kept in its place. Mark the whole line.',
    'Tekst ispod oznake je pisan fontom iz kog se ne vidi gde se slova završavaju, pa ono što sledi ne bi ostalo na svom mestu. Označite ceo red.',
  ],
  [
    'Letters under a mark stand elsewhere than their font says, so they could not be removed alone. Mark the whole line.',
    'Slova ispod oznake ne stoje tamo gde font kaže, pa nisu mogla da se uklone sama. Označite ceo red.',
  ],
  [
    'A file that is attached to this document also holds words under the marks, so this redaction was refused. Remove the attachment first.',
    'I datoteka priložena uz ovaj dokument sadrži reči ispod oznaka, pa je zacrnjivanje odbijeno. Prvo uklonite prilog.',
  ],
  [
    'A file that is attached to this document is protected, damaged or too large, so it could not be searched for the words under the marks. Remove the attachment first.',
    'Datoteka priložena uz ovaj dokument je zaštićena, oštećena ili prevelika, pa u njoj ne mogu da se potraže reči ispod oznaka. Prvo uklonite prilog.',
  ],
  [
    'This page is a scan — a single page-sized image — and this image cannot be edited in place, so redacting any part of it would destroy the whole page. Run Scan & OCR on it in EDITABLE mode first, then redact the recognized text.',
    'Ova strana je skenirana, to jest jedna slika preko cele strane, i ta slika ne može da se izmeni na licu mesta, pa bi zacrnjivanje bilo kog njenog dela uništilo celu stranu. Prvo prepoznajte tekst tako da može da se uređuje, pa zacrnite prepoznati tekst.',
  ],
  [
    'An image on this page is far larger than the marked region, and redacting part of an image removes the whole image. Crop or replace the image instead, or mark the whole of it.',
    'Slika na ovoj strani je mnogo veća od označene oblasti, a zacrnjivanjem dela slike uklanja se cela. Isecite ili zamenite sliku, ili je označite celu.',
  ],
  [
    'An annotation on a marked page could not be read, so this redaction was refused.',
    'Beleška na označenoj strani ne može da se pročita, pa je zacrnjivanje odbijeno.',
  ],
  [
    'The signature field "{}" on this page crosses the edge of a marked region. Deleting it would break the signature workflow that placed it, and keeping it draws its appearance over the redaction, so this redaction was refused. Move the mark clear of the field, or cover the whole of it.',
    'Polje za potpis „{}“ na ovoj strani prelazi ivicu označene oblasti. Brisanjem bi se prekinuo postupak potpisivanja, a ako ostane, crta se preko zacrnjenog, pa je zacrnjivanje odbijeno. Pomerite oznaku dalje od polja ili pokrijte celo polje.',
  ],
  [
    'A {} on this page crosses the edge of a marked region. It cannot be removed without deleting content outside the mark, and it cannot be kept without drawing over the redaction, so this redaction was refused. Move the mark to cover the whole annotation, or delete the annotation first.',
    'Beleška na ovoj strani ({}) prelazi ivicu označene oblasti. Ne može da se ukloni bez brisanja sadržaja van oznake, ni da ostane a da se ne crta preko zacrnjenog, pa je zacrnjivanje odbijeno. Pomerite oznaku tako da pokrije celu belešku ili prvo obrišite belešku.',
  ],
  [
    "This redaction mark was created in another app, so OrvanPDF can't change it. Remove it in the app that made it.",
    'Ova oznaka je napravljena u drugom programu, pa OrvanPDF ne može da je menja. Uklonite je u programu u kom je napravljena.',
  ],
  [
    'That redaction mark is no longer on this document.',
    'Te oznake za zacrnjivanje više nema u dokumentu.',
  ],
  [
    'The text of this document could not be searched.',
    'Tekst ovog dokumenta ne može da se pretraži.',
  ],
  [
    "An image or graphic on this page is shared with another page. Removing it here would leave the other page's copy — and everything in it — readable in the file, so the redaction was refused.",
    'Slika ili crtež sa ove strane koristi se i na drugoj strani. Ako se ukloni ovde, tamošnja kopija, i sve u njoj, i dalje može da se pročita iz datoteke, pa je zacrnjivanje odbijeno.',
  ],
  [
    "An image or graphic under a mark is still in the saved file: something else in this document references it — another page, an annotation's appearance, or a second copy on this same page — so removing it from under the mark did not remove its pixels. The redaction was refused.",
    'Slika ili crtež ispod oznake je i dalje u sačuvanoj datoteci: koristi je još nešto u dokumentu (druga strana, izgled beleške ili kopija na istoj strani), pa uklanjanje ispod oznake nije uklonilo i njene tačke. Zacrnjivanje je odbijeno.',
  ],
  [
    'A redaction mark in this document has no readable area, so the marks could not be listed.',
    'Oblast jedne oznake za zacrnjivanje ne može da se pročita, pa oznake ne mogu da se prikažu.',
  ],
  [
    'A page annotation could not be read, so the redaction marks in this document could not be listed.',
    'Beleška na strani ne može da se pročita, pa oznake za zacrnjivanje ne mogu da se prikažu.',
  ],
  [
    'Mark refers to a page that no longer exists.',
    'Oznaka se odnosi na stranu koje više nema.',
  ],
  [
    'An image on this page carries a soft mask (/SMask), which is a second image this pass cannot see.',
    'Slika na ovoj strani ima meku masku (/SMask), a to je druga slika koju zacrnjivanje ne vidi.',
  ],
  [
    'An image on this page carries a stencil mask (/Mask), which is a second image this pass cannot see.',
    'Slika na ovoj strani ima masku (/Mask), a to je druga slika koju zacrnjivanje ne vidi.',
  ],
  [
    'An image on this page is a stencil (/ImageMask), where a blanked sample means the opposite thing.',
    'Slika na ovoj strani je šablon (/ImageMask), u kom zacrnjena tačka znači suprotno.',
  ],
  [
    'An image on this page belongs to an optional-content layer (/OC), and a replacement would carry no layer at all — content the document hides would become visible.',
    'Slika na ovoj strani pripada sloju koji može da se sakrije (/OC), a zamena ne bi bila ni u jednom sloju, pa bi se videlo ono što dokument skriva.',
  ],
  [
    'An image on this page carries a /Decode array that remaps its samples, so blanking one would paint white where black was meant.',
    'Slika na ovoj strani ima obrnute tonove (/Decode), pa bi umesto crnog ispalo belo.',
  ],
  [
    'An image on this page is {} (JPEG 2000). Blanking part of it would mean re-encoding the whole image as JPEG, throwing away the fidelity that format was chosen for.',
    'Slika na ovoj strani je {} (JPEG 2000). Da bi se zacrnio njen deo, cela bi morala da se pretvori u JPEG i izgubila bi kvalitet zbog kog je taj format izabran.',
  ],
  [
    'An image on this page is a 1-bit {} scan. Blanking part of it means putting it back, and the only format available for that is JPEG, which would blur every letter on the page and multiply the file size.',
    'Slika na ovoj strani je crno-beli sken ({}). Da bi se zacrnio njen deo, morala bi da se pretvori u JPEG, što bi zamutilo svako slovo i višestruko povećalo datoteku.',
  ],
  [
    'An image on this page stores under 8 bits per pixel, and the only way to put a blanked copy back is as an 8-bit JPEG, which would blur it.',
    'Slika na ovoj strani ima manje od 8 bita po tački, a zacrnjena kopija bi morala da bude JPEG sa 8 bita, što bi je zamutilo.',
  ],
  [
    'An image on this page does not report a colour space, so a blanked copy could not be put back faithfully.',
    'Slika na ovoj strani ne navodi prostor boja, pa zacrnjena kopija ne bi bila verna.',
  ],
  [
    'An image on this page is {}, and putting a blanked copy back would convert it to RGB — a colour change, not a redaction.',
    'Slika na ovoj strani je {}, a zacrnjena kopija bi bila u RGB bojama, što je promena boja, a ne zacrnjivanje.',
  ],
  [
    'An image on this page is drawn inside an optional-content range (/OC … BDC), and the replacement would be written outside it — content the document hides would become visible.',
    'Slika na ovoj strani je u delu koji može da se sakrije (/OC … BDC), a zamena bi bila van njega, pa bi se videlo ono što dokument skriva.',
  ],
  [
    'An image on this page may be drawn under a transparency setting (/ca, /CA, /BM or a soft mask), and a replacement image would come back fully opaque over whatever is beneath it.',
    'Slika na ovoj strani je možda prozirna (/ca, /CA, /BM ili meka maska), a zamena bi bila neprozirna i prekrila bi ono ispod nje.',
  ],
] satisfies FailureTexts;
