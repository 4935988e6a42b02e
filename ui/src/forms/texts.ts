import { texts } from '../language/language';

export const text = texts(
  {
    field: 'Form field',
    fieldIsGone: 'That form field no longer exists.',
    isCalculated: 'The form fills this field in itself.',
    isLocked: 'Whoever made the form allows no changes in this field.',
    areRefused: (count: number, first: string) =>
      `${count} fields don’t take what was typed there. They have a red frame; the first is “${first}”.`,
    signIn: (name: string) => `Sign here: ${name}`,
    buttonHasNoUse: 'This button does nothing here. If it should send the form, save it and send the file.',
    reset: 'Reset form',
    resetQuestion: 'Put all fields back to how they started? What was filled in will be gone.',
    noForm: 'This document has no form fields.',
    isForbidden: (reason: string) => `This form can’t be filled in. ${reason}`,
    isSigned: 'The document is signed, so its form can’t be filled in.',
    isXfa:
      'This kind of form (XFA) can’t be filled in here. Ask for a usual PDF form.',
    hasScripts: 'This document can calculate some of its fields itself.',
    runScripts: 'Let it calculate',
    notCalculated: (names: string) => `Could not be calculated, so check yourself: ${names}`,
  },
  {
    field: 'Polje obrasca',
    fieldIsGone: 'Tog polja obrasca više nema.',
    isCalculated: 'Obrazac sam popunjava ovo polje.',
    isLocked: 'Autor obrasca ne dozvoljava izmene u ovom polju.',
    areRefused: (count: number, first: string) =>
      `Broj polja koja ne prihvataju ono što je u njima uneto: ${count}. Imaju crven okvir; prvo je „${first}“.`,
    signIn: (name: string) => `Potpišite ovde: ${name}`,
    buttonHasNoUse:
      'Ovo dugme ovde ne radi ništa. Ako treba da pošalje obrazac, sačuvajte ga i pošaljite datoteku.',
    reset: 'Vrati obrazac na početak',
    resetQuestion: 'Vratiti sva polja na ono što je u njima stajalo na početku? Ono što je uneto nestaje.',
    noForm: 'Ovaj dokument nema polja obrasca.',
    isForbidden: (reason: string) => `Ovaj obrazac ne može da se popunjava. ${reason}`,
    isSigned: 'Dokument je potpisan, pa njegov obrazac ne može da se popunjava.',
    isXfa:
      'Obrazac ove vrste (XFA) ovde ne može da se popuni. Zatražite običan PDF obrazac.',
    hasScripts: 'Ovaj dokument može sam da izračuna neka polja.',
    runScripts: 'Neka računa',
    notCalculated: (names: string) => `Nije moglo da se izračuna, pa proverite sami: ${names}`,
  },
);
