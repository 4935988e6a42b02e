import type { FailureTexts } from '../failure-text';

export default {
  'Could not read the redaction marks.': [
    'The marks for blacking out cannot be read.',
    'Oznake za zacrnjivanje ne mogu da se pročitaju.',
  ],
  'Could not save the redaction marks.': [
    'The marks for blacking out could not be saved.',
    'Oznake za zacrnjivanje nisu sačuvane.',
  ],
  'Could not remove redacted content.': [
    'Nothing was blacked out: what is under the marks could not be removed.',
    'Ništa nije zacrnjeno: ono što je ispod oznaka nije moglo da se ukloni.',
  ],
  'The content of a marked page is damaged, so nobody can tell what lies under the marks. Print the document to a new PDF, and black it out there.':
    'Sadržaj označene strane je oštećen, pa ne može da se utvrdi šta je ispod oznaka. Odštampajte dokument u novi PDF i zacrnite ga tamo.',
  'A graphic under a mark is damaged or too deeply nested to be taken apart, so this redaction was refused. Print the document to a new PDF, and black it out there.':
    [
      'A drawing under a mark is damaged or too complicated to be cut. Print the document to a new PDF, and black it out there.',
      'Crtež ispod oznake je oštećen ili previše složen da bi se isekao. Odštampajte dokument u novi PDF i zacrnite ga tamo.',
    ],
  'Letters under a mark stand elsewhere than their font says, so they could not be removed alone. Mark the whole line.':
    'Slova ispod oznake ne stoje tamo gde font kaže, pa nisu mogla da se uklone sama. Označite ceo red.',
  'Letters beside a mark would have gone or moved as well, so nothing was blacked out. Print the document to a new PDF, and black it out there.':
    'I slova pored oznake bi nestala ili se pomerila, pa ništa nije zacrnjeno. Odštampajte dokument u novi PDF i zacrnite ga tamo.',
  "A font in this document numbers its letters as the text uses them, which could tell the words under the marks, and it can't be changed. So nothing was blacked out. Print the document to a new PDF, and black it out there.":
    'Jedan font u ovom dokumentu čuva slova onim redom kojim ih tekst koristi, što bi odalo reči ispod oznaka, a ne može se izmeniti. Zato ništa nije zacrnjeno. Odštampajte dokument u novi PDF i zacrnite ga tamo.',
  'Drawings beside a mark would have changed as well, so nothing was blacked out. Print the document to a new PDF, and black it out there.':
    'I crteži pored oznake bi se promenili, pa ništa nije zacrnjeno. Odštampajte dokument u novi PDF i zacrnite ga tamo.',
  'A file that is attached to this document also holds words under the marks, so this redaction was refused. Remove the attachment first.':
    [
      'A file attached to this document holds the words under the marks, too. Remove the attached file first.',
      'I datoteka priložena uz ovaj dokument sadrži reči ispod oznaka. Prvo uklonite priloženu datoteku.',
    ],
  'A file that is attached to this document is protected, damaged or too large, so it could not be searched for the words under the marks. Remove the attachment first.':
    'Datoteka priložena uz ovaj dokument je zaštićena, oštećena ili prevelika, pa u njoj ne mogu da se potraže reči ispod oznaka. Prvo uklonite prilog.',
  'This page is a scan — a single page-sized image — and this image cannot be edited in place, so redacting any part of it would destroy the whole page. Save the page as a picture, make a new document of that, and black it out there.':
    [
      'This page is a scan, and no part of its picture can be blacked out alone. Remove the marks, save the page as a picture, make a new document of that, and black it out there.',
      'Ova strana je skenirana i ne može da se zacrni samo deo njene slike. Uklonite oznake, sačuvajte stranu kao sliku, napravite od nje nov dokument i zacrnite ga tamo.',
    ],
  'An image on this page is far larger than the marked region, and redacting part of an image removes the whole image. Crop or replace the image instead, or mark the whole of it.':
    [
      'No part of this picture can be blacked out alone. Mark the whole picture.',
      'Ne može da se zacrni samo deo ove slike. Označite celu sliku.',
    ],
  'An annotation on a marked page could not be read, so this redaction was refused.': [
    'Something on a marked page could not be read, so nothing was blacked out.',
    'Nešto na označenoj strani nije moglo da se pročita, pa ništa nije zacrnjeno.',
  ],
  'The signature field "{}" on this page crosses the edge of a marked region. Deleting it would break the signature workflow that placed it, and keeping it draws its appearance over the redaction, so this redaction was refused. Move the mark clear of the field, or cover the whole of it.':
    [
      'The signature field “{}” lies partly under a mark. Extend the mark over all of it, or move the mark away.',
      'Polje za potpis „{}“ je delom ispod oznake. Proširite oznaku preko celog polja ili je sklonite s njega.',
    ],
  'A {} on this page crosses the edge of a marked region. It cannot be removed without deleting content outside the mark, and it cannot be kept without drawing over the redaction, so this redaction was refused. Move the mark to cover the whole annotation, or delete the annotation first.':
    [
      'Something on the page ({}) lies partly under a mark. Extend the mark over all of it, or delete it first.',
      'Nešto na strani ({}) je delom ispod oznake. Proširite oznaku preko svega toga ili to prvo obrišite.',
    ],
  "This redaction mark was created in another app, so OrvanPDF can't change it. Remove it in the app that made it.":
    [
      'This mark was made by another program, and can only be changed there.',
      'Ova oznaka je iz drugog programa i može da se menja samo tamo.',
    ],
  'That redaction mark is no longer on this document.': [
    'That mark no longer exists.',
    'Te oznake više nema.',
  ],
  'The text of this document could not be searched.': 'Tekst ovog dokumenta ne može da se pretraži.',
  "An image or graphic on this page is shared with another page. Removing it here would leave the other page's copy — and everything in it — readable in the file, so the redaction was refused. Pages that show it: {}":
    [
      'A picture under a mark is used on other pages, too ({}), where it could still be seen. Mark it there as well.',
      'Slika ispod oznake koristi se i na drugim stranama ({}), gde bi i dalje mogla da se vidi. Označite je i tamo.',
    ],
  "An image or graphic under a mark is still in the saved file: something else in this document references it — another page, an annotation's appearance, or a second copy on this same page — so removing it from under the mark did not remove its pixels. The redaction was refused.":
    [
      'A picture under a mark is used in another place of the document, too, where it could still be seen. Mark it there as well.',
      'Slika ispod oznake koristi se i na drugom mestu u dokumentu, gde bi i dalje mogla da se vidi. Označite je i tamo.',
    ],
  'A redaction mark in this document has no readable area, so the marks could not be listed.': [
    'One of the marks for blacking out cannot be read, so they cannot be shown.',
    'Jedna oznaka za zacrnjivanje ne može da se pročita, pa oznake ne mogu da se prikažu.',
  ],
  'A page annotation could not be read, so the redaction marks in this document could not be listed.': [
    'Something on a page cannot be read, so the marks for blacking out cannot be shown.',
    'Nešto na strani ne može da se pročita, pa oznake za zacrnjivanje ne mogu da se prikažu.',
  ],
  'Mark refers to a page that no longer exists.': [
    'A mark belongs to a page that no longer exists.',
    'Oznaka se odnosi na stranu koje više nema.',
  ],
} satisfies FailureTexts;
