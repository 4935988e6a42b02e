import type { FailureTexts } from '../failure-text';

export default {
  'Nothing found.': 'Nije nađeno ništa.',
  'This document also carries an XFA form. Like Acrobat, OrvanPDF cannot examine XFA data — the /XFA packet is reported as a carrier, and what is inside it was not read.':
    [
      'The document has a second form (XFA), whose contents were not checked.',
      'Dokument ima i drugi obrazac (XFA), čiji sadržaj nije proveren.',
    ],
  'Not checked. Two objects whose boxes overlap are almost never hiding one another — deciding that needs paint order, opacity, blend mode and clipping, and a wrong answer here would delete something you can see. Acrobat ships a preference to skip this category for the same reason.':
    ['Not checked.', 'Nije provereno.'],
  'OrvanPDF cannot remove overlapping objects: OrvanPDF does not check for them, because deciding that one object hides another needs paint order, opacity and blend mode, and a wrong answer would delete something you can see.':
    [
      'Objects that lie under others are not checked, so they cannot be removed.',
      'Ne proverava se šta leži ispod drugih objekata, pa to i ne može da se ukloni.',
    ],
  'OrvanPDF could not read the contents of page {}, so it cannot prove it removed everything hidden there. The document was left unchanged.':
    [
      'Page {} could not be read whole, so something hidden might have stayed there. Nothing was removed.',
      'Strana {} nije mogla da se pročita cela, pa bi na njoj možda ostalo nešto skriveno. Ništa nije uklonjeno.',
    ],
  'OrvanPDF could not remove the hidden layers: {}. The document was left unchanged.': [
    'The hidden layers could not be removed: {}. Nothing was removed.',
    'Skriveni slojevi nisu mogli da se uklone: {}. Ništa nije uklonjeno.',
  ],
  'Could not save the sanitized document.': [
    'The document without its hidden information could not be saved.',
    'Dokument bez skrivenih podataka nije mogao da se sačuva.',
  ],
} satisfies FailureTexts;
