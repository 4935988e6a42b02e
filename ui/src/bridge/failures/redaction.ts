import type { FailureTexts } from '../failure-text';

export default [
  ['Could not read the redaction marks.', 'Oznake za zacrnjivanje ne mogu da se pročitaju.'],
  ['Could not save the redaction marks.', 'Oznake za zacrnjivanje nisu sačuvane.'],
  ['Could not remove redacted content.', 'Zacrnjeni sadržaj nije mogao da se ukloni.'],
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
    'That annotation is no longer on this document.',
    'Te beleške više nema u dokumentu.',
  ],
] satisfies FailureTexts;
