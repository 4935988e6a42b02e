import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default [
  [
    'Could not serialize the document.',
    'Izmena nije mogla da se upiše u dokument.',
    'The change could not be written into the document.',
  ],
  ['The link URL is empty.', 'Upišite adresu veze.', 'Enter the address of the link.'],
  [
    'Only http://, https:// and mailto: links are allowed.',
    'Adresa mora da počinje sa http://, https:// ili mailto:.',
    'The address must begin with http://, https:// or mailto:.',
  ],
  ['Link index {} is out of range.', 'Ta veza više ne postoji.', 'That link no longer exists.'],
  ["Comment text can't be empty.", 'Upišite tekst komentara.', 'Enter the text of the comment.'],
  [
    'Nothing to highlight.',
    'Nije izabrano ništa za isticanje.',
    'Nothing is chosen to be highlighted.',
  ],
  ['That comment no longer exists.', 'Taj komentar više ne postoji.'],
  [
    'Could not save the annotated PDF: {}',
    'Datoteka sa crtežima nije mogla da se sačuva: {}',
    'The file with your drawings could not be saved: {}',
  ],
  [
    'Annotation task failed: {}',
    'Crteži nisu mogli da se upišu u datoteku: {}',
    'The drawings could not be written into the file: {}',
  ],
  [
    'No header/footer to update.',
    'Dokument nema zaglavlje ni podnožje koje bi moglo da se izmeni.',
    'The document has no header or footer that could be changed.',
  ],
  [
    'No header/footer to delete.',
    'Dokument nema zaglavlje ni podnožje koje bi moglo da se ukloni.',
    'The document has no header or footer that could be removed.',
  ],
  [
    'Header/footer entry not found.',
    'To zaglavlje ili podnožje više ne postoji.',
    'That header or footer no longer exists.',
  ],
  ['This PDF has no catalog.', 'Dokument je oštećen.', 'The document is damaged.'],
  [
    'Could not remove a header/footer object.',
    'Zaglavlje ili podnožje nije moglo da se ukloni.',
    'The header or footer could not be removed.',
  ],
  [
    'A text watermark needs some text.',
    'Upišite tekst vodenog žiga.',
    'Enter the text of the watermark.',
  ],
  [
    'An image watermark needs image data.',
    'Izaberite sliku za vodeni žig.',
    'Choose a picture for the watermark.',
  ],
  ...alike(
    'Slika za vodeni žig ne može da se pročita.',
    'The picture for the watermark cannot be read.',
    'The watermark image is not valid base64.',
    'Could not read the watermark image.',
    'The watermark image is empty.',
  ),
  [
    'Unknown watermark kind: {}',
    'Nepoznata vrsta vodenog žiga: {}',
    'This kind of watermark is not known: {}',
  ],
  ...alike(
    'Vodeni žig nije mogao da se stavi na strane.',
    'The watermark could not be put on the pages.',
    'Could not place the watermark.',
    'Could not place the watermark image.',
  ),
] satisfies FailureTexts;
