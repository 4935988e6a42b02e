import type { FailureTexts } from '../failure-text';

export default [
  ['The document has no interactive form.', 'Dokument nema interaktivni obrazac.'],
  ["XFA forms can't be filled.", 'XFA obrasci ne mogu da se popunjavaju.'],
  ['Form field not found on the page.', 'Na strani nema tog polja obrasca.'],
  ['The widget is not part of a form field.', 'To nije polje obrasca.'],
  [
    'The form holds too much text to be listed.',
    'Obrazac sadrži previše teksta da bi se prikazao.',
  ],
  ['The form field has no name.', 'Polje obrasca nema ime.'],
  ['The field has no options.', 'Polje nema ponuđenih vrednosti.'],
  [
    'The value must be greater than or equal to {} and less than or equal to {}.',
    'Vrednost mora da bude najmanje {}, a najviše {}.',
  ],
  ['The value must be greater than or equal to {}.', 'Vrednost mora da bude najmanje {}.'],
  ['The value must be less than or equal to {}.', 'Vrednost mora da bude najviše {}.'],
  ["This field type can't be created.", 'Polje ove vrste ne može da se napravi.'],
  ['"Off" can\'t be used as an export value.', 'Reč „Off“ ne može da bude izvozna vrednost.'],
  ["The field name can't be empty.", 'Polje mora da ima ime.'],
  ['Only buttons have captions.', 'Samo dugmad imaju natpis.'],
  ['The button has no valid rectangle.', 'Dugme nema ispravno mesto na strani.'],
  ['Nothing to move.', 'Nema šta da se pomeri.'],
  ['Invalid tab order.', 'Redosled polja nije ispravan.'],
] satisfies FailureTexts;
