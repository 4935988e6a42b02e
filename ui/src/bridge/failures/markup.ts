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
  ['No header/footer to update.', 'Dokument nema zaglavlje ni podnožje koje bi se izmenilo.'],
  ['No header/footer to delete.', 'Dokument nema zaglavlje ni podnožje koje bi se obrisalo.'],
  ['Header/footer entry not found.', 'To zaglavlje ili podnožje više ne postoji.'],
  ['This PDF has no catalog.', 'Dokument je oštećen: nedostaje mu katalog.'],
  ['Could not remove a header/footer object.', 'Tekst zaglavlja ili podnožja nije mogao da se ukloni.'],
  ['A text watermark needs some text.', 'Upišite tekst vodenog žiga.'],
  ['An image watermark needs image data.', 'Izaberite sliku za vodeni žig.'],
  ['The watermark image is not valid base64.', 'Slika vodenog žiga je oštećena.'],
  ['Could not read the watermark image.', 'Slika vodenog žiga nije mogla da se pročita.'],
  ['The watermark image is empty.', 'Slika vodenog žiga je prazna.'],
  ['Unknown watermark kind: {}', 'Nepoznata vrsta vodenog žiga: {}'],
  ['Could not place the watermark.', 'Vodeni žig nije mogao da se postavi.'],
  ['Could not place the watermark image.', 'Slika vodenog žiga nije mogla da se postavi.'],
] satisfies FailureTexts;
