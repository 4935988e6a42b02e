import { texts } from '../language/language';

/** Texts of what stands around the document. */
export const text = texts(
  {
    close: 'Close',
    unsignedCopy: 'Save an unsigned copy…',
    sides: 'Parts of the document',
    width: 'Width of this side',
    tools: 'Tools',
    edit: 'Edit',
    comment: 'Comment',
    forms: 'Forms',
    sign: 'Sign',
    protect: 'Protect',
    convert: 'Convert',
  },
  {
    close: 'Zatvori',
    unsignedCopy: 'Sačuvaj nepotpisanu kopiju…',
    sides: 'Delovi dokumenta',
    width: 'Širina ove strane prozora',
    tools: 'Alati',
    edit: 'Izmeni',
    comment: 'Komentariši',
    forms: 'Obrasci',
    sign: 'Potpiši',
    protect: 'Zaštiti',
    convert: 'Pretvori',
  },
);
