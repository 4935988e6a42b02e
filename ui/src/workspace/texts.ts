import { texts } from '../language/language';

/** Texts of what stands around the document. */
export const text = texts({
  unsignedCopy: ['Save an unsigned copy…', 'Sačuvaj nepotpisanu kopiju…'],
  sides: ['Parts of the document', 'Delovi dokumenta'],
  width: ['Width of this side', 'Širina ove strane prozora'],
  edit: ['Edit', 'Izmeni'],
  comment: ['Comment', 'Komentariši'],
  forms: ['Forms', 'Obrasci'],
  sign: ['Sign', 'Potpiši'],
  protect: ['Protect', 'Zaštiti'],
  convert: ['Convert', 'Pretvori'],
});
