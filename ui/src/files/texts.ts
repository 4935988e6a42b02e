import { englishCount, serbianCount, texts } from '../language/language';

/** Texts about opening, saving and closing. */
export const text = texts({
  passwordTitle: ['Password needed', 'Potrebna je lozinka'],
  passwordHint: (name: string) => [
    `“${name}” is protected. Enter its password to open it.`,
    `„${name}“ je zaštićen. Unesite lozinku da biste ga otvorili.`,
  ],
  unsavedTitle: (name: string) => [`Save changes to “${name}”?`, `Sačuvati izmene u dokumentu „${name}“?`],
  unsavedHint: [
    'If you don’t save, your changes will be lost.',
    'Ako ih ne sačuvate, izmene će biti izgubljene.',
  ],
  newTitle: (name: string) => [`Save “${name}”?`, `Sačuvati „${name}“?`],
  newHint: [
    'It is not saved anywhere yet. If you don’t save it, it will be lost.',
    'Još nigde nije sačuvan. Ako ga ne sačuvate, biće izgubljen.',
  ],
  unsavedTogether: (count: number) => [
    `Save the changes in ${englishCount(count, 'document')}?`,
    `Sačuvati izmene u ${serbianCount(count, 'dokumentu', 'dokumenta', 'dokumenata')}?`,
  ],
  saveAll: ['Save all', 'Sačuvaj sve'],
  dontSave: ['Don’t save', 'Ne čuvaj'],
  stillWorking: (title: string) => [
    `“${title}” is still under way. If you close now, its files will be missing or incomplete.`,
    `„${title}“ još traje. Ako sada zatvorite, datoteke će nedostajati ili biti nepotpune.`,
  ],
  stillChanging: (title: string) => [
    `“${title}” is still under way. If you close now, it is cancelled.`,
    `„${title}“ još traje. Ako sada zatvorite, prekida se.`,
  ],
  closeAnyway: ['Close anyway', 'Ipak zatvori'],
  saved: (name: string) => [`“${name}” is saved.`, `„${name}“ je sačuvan.`],
  opened: (name: string) => [
    `“${name}” is open in a tab of its own.`,
    `„${name}“ je otvoren u svojoj kartici.`,
  ],
  isOpen: (name: string) => [
    `“${name}” is open in a tab. Close it first, or choose another name.`,
    `„${name}“ je otvoren u kartici. Prvo ga zatvorite ili izaberite drugo ime.`,
  ],
  changedTitle: (name: string) => [
    `“${name}” has changed since you opened it`,
    `Datoteka „${name}“ je izmenjena otkako ste je otvorili`,
  ],
  changedHint: [
    'Another program has changed it, or you signed, protected or compressed it under the same name. Saving now would replace that file.',
    'Izmenio ju je drugi program, ili ste je potpisali, zaštitili ili smanjili pod istim imenom. Čuvanje bi sada zamenilo tu datoteku.',
  ],
  couldNotOpen: (name: string, reason: string) => [
    `“${name}” could not be opened. ${reason}`,
    `„${name}“ ne može da se otvori. ${reason}`,
  ],
  hasNoPages: ['It has no pages.', 'Nema nijednu stranu.'],
  couldNotSave: (name: string, reason: string) => [
    `“${name}” could not be saved. ${reason}`,
    `„${name}“ ne može da se sačuva. ${reason}`,
  ],
  savedWithoutTyped: (name: string) => [
    `“${name}” is saved, but without what you were typing.`,
    `„${name}“ je sačuvan, ali bez onoga što ste kucali.`,
  ],
  savedWithoutDrawings: (name: string, reason: string) => [
    `“${name}” is saved, but without what you have drawn. ${reason}`,
    `„${name}“ je sačuvan, ali bez onoga što ste nacrtali. ${reason}`,
  ],
  withDrawings: (name: string) => [`${name} (with drawings)`, `${name} (sa crtežima)`],
  staysSigned: (name: string) => [
    `“${name}” is signed and stays as it is. Choose another name for the copy with your drawings.`,
    `„${name}“ je potpisan i ostaje kakav jeste. Izaberite drugo ime za kopiju sa crtežima.`,
  ],
  isCutOff: [
    'The end of this file is missing, and perhaps pages with it. Saving makes a new file, so that this one stays as it is.',
    'Kraj ove datoteke nedostaje, a s njim možda i neke strane. Čuvanje pravi novu datoteku, pa ova ostaje kakva jeste.',
  ],
  lacksPages: [
    'This file has fewer pages than it says, so some may be lost. Saving makes a new file, so that this one stays as it is.',
    'Ova datoteka ima manje strana nego što u njoj piše, pa su neke možda izgubljene. Čuvanje pravi novu datoteku, pa ova ostaje kakva jeste.',
  ],
  lacksParts: [
    'Parts of this file are damaged, so something may be missing or wrong on its pages. Saving makes a new file, so that this one stays as it is.',
    'Delovi ove datoteke su oštećeni, pa na stranama nešto možda nedostaje ili je pogrešno. Čuvanje pravi novu datoteku, pa ova ostaje kakva jeste.',
  ],
  copyName: (name: string) => [`${name} (copy)`, `${name} (kopija)`],
  unsignedName: (name: string) => [`${name} (unsigned)`, `${name} (bez potpisa)`],
  noPicture: (name: string) => [
    `“${name}” cannot be read as a picture.`,
    `„${name}“ nije slika koja može da se pročita.`,
  ],
  pictures: ['Pictures', 'Slike'],
  pdfFiles: ['PDF files', 'PDF datoteke'],
  pageFiles: ['PDF files and pictures', 'PDF datoteke i slike'],
  allFiles: ['All files that can be opened', 'Sve datoteke koje mogu da se otvore'],
});
