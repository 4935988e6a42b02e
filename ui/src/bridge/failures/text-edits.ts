import type { FailureTexts } from '../failure-text';

export default {
  'Could not inspect page text.': [
    'The text of the page could not be read.',
    'Tekst strane nije mogao da se pročita.',
  ],
  'Could not read the page rotation.': ['The page could not be read.', 'Strana nije mogla da se pročita.'],
  'Could not read text bounds.': ['The text could not be read.', 'Tekst nije mogao da se pročita.'],
  'Could not redraw the page after editing.': [
    'The page could not be drawn again after the change.',
    'Strana nije mogla ponovo da se iscrta posle izmene.',
  ],
  'Part of this page is damaged, so its text cannot be changed without harm.':
    'Deo ove strane je oštećen, pa njen tekst ne može da se menja bez štete.',
  'That text was not found on the page.': 'Taj tekst nije pronađen na strani.',
  'That object is not editable text.': ['That text cannot be changed.', 'Taj tekst ne može da se menja.'],
  'That match is no longer on the page.': [
    'That place is no longer on the page.',
    'Tog mesta više nema na strani.',
  ],
  'This text is part of a drawing, such as a watermark, and cannot be changed.':
    'Ovaj tekst je deo crteža, na primer vodenog žiga, i ne može da se menja.',
  'The font of this text does not allow it to be changed.':
    'Font ovog teksta ne dozvoljava da se tekst menja.',
  'Text like that beside this cell cannot be written here.': 'Ovde ne može da se piše kao u susednoj ćeliji.',
  'No font on this computer has the letter “{}”, so nothing was changed.':
    'Nijedan font na ovom računaru nema slovo „{}“, pa ništa nije izmenjeno.',
  'This change would have lost letters of the text, so it was not made.':
    'Ovom izmenom bi se izgubila slova teksta, pa nije sprovedena.',
  'Nobody would see some of these words: they would lie under a black bar or another shape, or have the colour of what is behind them. So nothing was changed. Write about as many letters as there were, or change another paragraph.':
    'Neke od ovih reči niko ne bi video: bile bi ispod crne trake ili drugog oblika ili iste boje kao ono iza njih. Zato ništa nije izmenjeno. Napišite otprilike onoliko slova koliko ih je bilo ili izmenite drugi pasus.',
  'These words would lie on others, so nothing was changed. Write about as many letters as there were, or change another paragraph.':
    'Ove reči bile bi preko drugih, pa ništa nije izmenjeno. Napišite otprilike onoliko slova koliko ih je bilo ili izmenite drugi pasus.',
  'Lines or boxes drawn on this page would no longer fit its words, so nothing was changed. Write about as many letters as there were, or change another paragraph.':
    'Linije ili okviri na ovoj strani više ne bi odgovarali rečima, pa ništa nije izmenjeno. Napišite otprilike onoliko slova koliko ih je bilo ili izmenite drugi pasus.',
  'Words here are marked to be blacked out, and this change would alter them or leave their mark behind, so it was not made. Black them out first, or delete the mark.':
    'Ovde su neke reči označene za zacrnjivanje, a ova izmena bi ih promenila ili ostavila bez oznake, pa nije sprovedena. Prvo ih zacrnite ili izbrišite oznaku.',
  'There is no room left on this page for so much text, so nothing was changed. Write less, or shorten another text of the page first.':
    'Na ovoj strani nema više mesta za toliko teksta, pa ništa nije izmenjeno. Napišite manje ili najpre skratite drugi tekst na strani.',
  'This change would have moved other words of the page out of their places, so it was not made.':
    'Ova izmena bi pomerila druge reči na strani, pa nije sprovedena.',
  'There is no room beside this text for so many letters, so nothing was changed. Write fewer.':
    'Pored ovog teksta nema mesta za toliko slova, pa ništa nije izmenjeno. Napišite manje.',
  'These words stand in a picture, such as a scanned page, which would go on showing them, so they were not replaced.':
    'Ove reči su deo slike, na primer skenirane strane, koja bi ih i dalje prikazivala, pa nisu zamenjene.',
  'Nobody has checked these words of the scan yet ({}), so nothing was changed. “Recognise text” leads to them: check them, and then try again.':
    'Ove reči sa skenirane strane još niko nije proverio ({}), pa ništa nije izmenjeno. Do njih vodi „Prepoznaj tekst“: proverite ih, pa pokušajte ponovo.',
  'These words were filled in or typed onto the page, so they were not replaced. Change them where they stand.':
    'Ove reči su popunjene u obrascu ili otkucane na strani, pa nisu zamenjene. Izmenite ih tamo gde stoje.',
} satisfies FailureTexts;
