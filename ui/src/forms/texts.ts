import { texts } from '../language/language';

export const text = texts(
  {
    field: 'Form field',
    fieldIsGone: 'That form field no longer exists.',
    signIn: (name: string) => `Sign here: ${name}`,
    buttonHasNoUse: 'This button does nothing here. If it should send the form, save it and send the file.',
    reset: 'Reset form',
    resetQuestion: 'Put all fields back to how they started? What was filled in will be gone.',
    noForm: 'This document has no form fields.',
    isSigned: 'The document is signed, so its form can’t be filled in.',
    isXfa:
      'This form was made for programs that know XFA. It can’t be filled in here: ask for a usual PDF form.',
    hasScripts: 'Some fields are calculated by scripts in this document.',
    runScripts: 'Run them',
    notCalculated: (names: string) => `Could not be calculated, so check yourself: ${names}`,
  },
  {
    field: 'Polje obrasca',
    fieldIsGone: 'Tog polja obrasca više nema.',
    signIn: (name: string) => `Potpišite ovde: ${name}`,
    buttonHasNoUse:
      'Ovo dugme ovde ne radi ništa. Ako treba da pošalje obrazac, sačuvajte ga i pošaljite datoteku.',
    reset: 'Vrati obrazac na početak',
    resetQuestion: 'Vratiti sva polja na ono što je u njima stajalo na početku? Ono što je uneto nestaje.',
    noForm: 'Ovaj dokument nema polja obrasca.',
    isSigned: 'Dokument je potpisan, pa njegov obrazac ne može da se popunjava.',
    isXfa:
      'Ovaj obrazac je napravljen za programe koji poznaju XFA. Ovde ne može da se popuni: zatražite običan PDF obrazac.',
    hasScripts: 'Neka polja računaju skripte iz ovog dokumenta.',
    runScripts: 'Pokreni ih',
    notCalculated: (names: string) => `Nije moglo da se izračuna, pa proverite sami: ${names}`,
  },
);
