import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  'Could not serialize the document.': [
    'The change could not be written into the document.',
    'Izmena nije mogla da se upiše u dokument.',
  ],
  'The link URL is empty.': ['Enter the address of the link.', 'Upišite adresu veze.'],
  'Only http://, https:// and mailto: links are allowed.': [
    'The address must begin with http://, https:// or mailto:.',
    'Adresa mora da počinje sa http://, https:// ili mailto:.',
  ],
  'Link index {} is out of range.': ['That link no longer exists.', 'Ta veza više ne postoji.'],
  "Comment text can't be empty.": ['Enter the text of the comment.', 'Upišite tekst komentara.'],
  'Nothing to highlight.': ['Nothing is chosen to be highlighted.', 'Nije izabrano ništa za isticanje.'],
  'That comment no longer exists.': 'Taj komentar više ne postoji.',
  ...alike(
    [
      'The drawings could not be written into the file: {}',
      'Crteži nisu mogli da se upišu u datoteku: {}',
    ],
    'Could not save the annotated PDF: {}',
    'Annotation task failed: {}',
  ),
  ...alike(
    ['That header or footer no longer exists.', 'To zaglavlje ili podnožje više ne postoji.'],
    'Header/footer entry not found.',
    'No header/footer to update.',
    'No header/footer to delete.',
  ),
  'Could not remove a header/footer object.': [
    'The header or footer could not be removed.',
    'Zaglavlje ili podnožje nije moglo da se ukloni.',
  ],
  ...alike(
    ['The picture for the watermark cannot be read.', 'Slika za vodeni žig ne može da se pročita.'],
    'The watermark image is not valid base64.',
    'Could not read the watermark image.',
    'The watermark image is empty.',
  ),
  ...alike(
    ['The watermark could not be put on the pages.', 'Vodeni žig nije mogao da se stavi na strane.'],
    'Could not place the watermark.',
    'Could not place the watermark image.',
  ),
} satisfies FailureTexts;
