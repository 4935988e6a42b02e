import { texts } from '../language/language';

export const text = texts({
  field: ['Form field', 'Polje obrasca'],
  fieldIsGone: ['That form field no longer exists.', 'Tog polja obrasca više nema.'],
  isCalculated: ['The form fills this field in itself.', 'Obrazac sam popunjava ovo polje.'],
  isLocked: [
    'Whoever made the form allows no changes in this field.',
    'Autor obrasca ne dozvoljava izmene u ovom polju.',
  ],
  isLockedBySigners: [
    'Those who have signed the document allow no changes in this field.',
    'Potpisnici dokumenta ne dozvoljavaju izmene u ovom polju.',
  ],
  areRefused: (count: number, first: string) => [
    `${count} fields don’t take what was typed there. They have a red frame; the first is “${first}”.`,
    `Broj polja koja ne prihvataju ono što je u njima uneto: ${count}. Imaju crven okvir; prvo je „${first}“.`,
  ],
  isGivenUp: ['The field shows its former text again.', 'U polju opet stoji raniji tekst.'],
  bringBack: ['Bring back what I typed', 'Vrati otkucano'],
  signIn: (name: string) => [`Sign here: ${name}`, `Potpišite ovde: ${name}`],
  buttonHasNoUse: [
    'This button does nothing here. If it should send the form, save it and send the file.',
    'Ovo dugme ovde ne radi ništa. Ako treba da pošalje obrazac, sačuvajte ga i pošaljite datoteku.',
  ],
  reset: ['Reset form', 'Vrati obrazac na početak'],
  resetQuestion: (name: string, isByButton: boolean) => [
    `Put ${isByButton ? 'the fields that this button is for' : 'all fields'} in “${name}” back to how they started? What was filled in there will be gone.`,
    `Vratiti ${isByButton ? 'polja za koja je ovo dugme' : 'sva polja'} u dokumentu „${name}“ na ono što je u njima stajalo na početku? Ono što je tamo uneto nestaje.`,
  ],
  noForm: ['This document has no form fields.', 'Ovaj dokument nema polja obrasca.'],
  isForbidden: (reason: string) => [
    `This form can’t be filled in. ${reason}`,
    `Ovaj obrazac ne može da se popunjava. ${reason}`,
  ],
  isSigned: [
    'The document is signed, so its form can’t be filled in.',
    'Dokument je potpisan, pa njegov obrazac ne može da se popunjava.',
  ],
  isXfa: [
    'This kind of form (XFA) can’t be filled in here. Ask for a usual PDF form.',
    'Obrazac ove vrste (XFA) ovde ne može da se popuni. Zatražite običan PDF obrazac.',
  ],
  hasScripts: [
    'This document can calculate some of its fields itself.',
    'Ovaj dokument može sam da izračuna neka polja.',
  ],
  runScripts: ['Let it calculate', 'Neka računa'],
  notCalculated: (names: string) => [
    `Could not be calculated, so check yourself: ${names}`,
    `Nije moglo da se izračuna, pa proverite sami: ${names}`,
  ],
});
