import type { FailureTexts } from '../failure-text';

export default [
  ['Could not serialize the document.', 'Izmena nije mogla da se upiše u dokument.'],
  ['The link URL is empty.', 'Upišite adresu veze.'],
  [
    'Only http://, https:// and mailto: links are allowed.',
    'Dozvoljene su samo adrese koje počinju sa http://, https:// ili mailto:.',
  ],
  ['Link index {} is out of range.', 'Ta veza više ne postoji.'],
  ["Comment text can't be empty.", 'Upišite tekst komentara.'],
  ['Nothing to highlight.', 'Nije izabrano ništa za isticanje.'],
  ['That comment no longer exists.', 'Taj komentar više ne postoji.'],
  ['Could not save the annotated PDF: {}', 'Datoteka sa crtežima nije mogla da se sačuva: {}'],
  ['Annotation task failed: {}', 'Upisivanje crteža nije uspelo: {}'],
] satisfies FailureTexts;
