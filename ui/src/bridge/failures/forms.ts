import type { FailureTexts } from '../failure-text';

export default {
  'The document has no interactive form.': [
    'This document has no form that can be filled in.',
    'Dokument nema obrazac koji može da se popunjava.',
  ],
  "XFA forms can't be filled.": [
    "This kind of form (XFA) can't be filled in here.",
    'Obrazac ove vrste (XFA) ovde ne može da se popunjava.',
  ],
  'Form field not found on the page.': ['That form field no longer exists.', 'Tog polja obrasca više nema.'],
  "Could not draw the form's fields.": 'Polja obrasca nisu mogla da se prikažu.',
  'The widget is not part of a form field.': ['This is no form field.', 'To nije polje obrasca.'],
  'The form holds too much text to be listed.': 'Obrazac sadrži previše teksta da bi se prikazao.',
  'The scripts of this form are too long to be copied.':
    'Skripte ovog obrasca su predugačke da bi se kopirale.',
  'The form field has no name.': 'Polje obrasca nema ime.',
  'The field has no options.': 'Polje nema ponuđenih vrednosti.',
  'The value must be greater than or equal to {} and less than or equal to {}.': [
    'The value must be at least {} and at most {}.',
    'Vrednost mora da bude najmanje {}, a najviše {}.',
  ],
  'The value must be greater than or equal to {}.': [
    'The value must be at least {}.',
    'Vrednost mora da bude najmanje {}.',
  ],
  'The value must be less than or equal to {}.': [
    'The value must be at most {}.',
    'Vrednost mora da bude najviše {}.',
  ],
  'The form does not take this value here.': 'Obrazac ovde ne prihvata ovu vrednost.',
  'The value must be a number, such as {} for {}.': 'Vrednost mora da bude broj, na primer {} za {}.',
  'The value must be a number, such as {}.': 'Vrednost mora da bude broj, na primer {}.',
  'It is not clear which number that is. Write it without marks between the thousands, such as {}.':
    'Nije jasno koji je to broj. Napišite ga bez znakova između hiljada, na primer {}.',
  'Anybody could read this password in the file. Leave the field empty.':
    'Ovu lozinku bi u datoteci mogao svako da pročita. Ostavite polje prazno.',
  'The field has no room for all of this text.': 'U polje ne staje ceo ovaj tekst.',
  'The field is too small for letters that can be read.':
    'Polje je premalo za slova koja mogu da se pročitaju.',
  'This is longer than the form allows here: {} characters instead of {}.':
    'Ovo je duže nego što obrazac ovde dozvoljava: znakova ima {}, a predviđeno je {}.',
  'No font on this computer has these characters, so boxes show in their place: {}':
    'Nijedan font na ovom računaru nema ove znakove, pa se umesto njih vide kvadratići: {}',
  'The value must be a date, such as {}.': 'Vrednost mora da bude datum, na primer {}.',
  'The value must be a time, such as {}.': 'Vrednost mora da bude vreme, na primer {}.',
  '"Off" can\'t be used as an export value.': [
    '“Off” can’t be the value when chosen: it stands for “not chosen”.',
    '„Off“ ne može da bude vrednost kad je izabrano: to znači „nije izabrano“.',
  ],
  "The field name can't be empty.": ['The field needs a name.', 'Polje mora da ima ime.'],
  'The button has no valid rectangle.': [
    'The button has no place on the page.',
    'Dugme nema svoje mesto na strani.',
  ],
} satisfies FailureTexts;
