import { englishCount, serbianCount, texts } from '../language/language';

/** Texts about opening, saving and closing. */
export const text = texts(
  {
    openShort: 'Open',
    save: 'Save',
    passwordTitle: 'Password needed',
    passwordHint: (name: string) => `“${name}” is protected. Enter its password to open it.`,
    password: 'Password',
    unsavedTitle: (name: string) => `Save changes to “${name}”?`,
    unsavedHint: 'If you don’t save, your changes will be lost.',
    newTitle: (name: string) => `Save “${name}”?`,
    newHint: 'It is not saved anywhere yet. If you don’t save it, it will be lost.',
    unsavedTogether: (count: number) => `Save the changes in ${englishCount(count, 'document')}?`,
    saveAll: 'Save all',
    untitled: 'Untitled',
    dontSave: 'Don’t save',
    stillWorking: (title: string) =>
      `“${title}” is still under way. If you close now, its files will be missing or incomplete.`,
    stillChanging: (title: string) =>
      `“${title}” is still under way. If you close now, it is cancelled.`,
    closeAnyway: 'Close anyway',
    saved: (name: string) => `“${name}” is saved.`,
    opened: (name: string) => `“${name}” is open in a tab of its own.`,
    show: 'Show',
    isOpen: (name: string) =>
      `“${name}” is open in a tab. Close it first, or choose another name.`,
    changedTitle: (name: string) => `“${name}” has changed since you opened it`,
    changedHint:
      'Another program has changed it, or you signed, protected or compressed it under the same name. Saving now would replace that file.',
    replace: 'Replace',
    couldNotOpen: (name: string, reason: string) => `“${name}” could not be opened. ${reason}`,
    hasNoPages: 'It has no pages.',
    couldNotSave: (name: string, reason: string) => `“${name}” could not be saved. ${reason}`,
    savedWithoutTyped: (name: string) => `“${name}” is saved, but without what you were typing.`,
    savedWithoutDrawings: (name: string, reason: string) =>
      `“${name}” is saved, but without what you have drawn. ${reason}`,
    withDrawings: (name: string) => `${name} (with drawings)`,
    staysSigned: (name: string) =>
      `“${name}” is signed and stays as it is. Choose another name for the copy with your drawings.`,
    isCutOff:
      'The end of this file is missing, and perhaps pages with it. Saving makes a new file, so that this one stays as it is.',
    lacksPages:
      'This file has fewer pages than it says, so some may be lost. Saving makes a new file, so that this one stays as it is.',
    lacksParts:
      'Parts of this file are damaged, so something may be missing on its pages. Saving makes a new file, so that this one stays as it is.',
    copyName: (name: string) => `${name} (copy)`,
    saveAs: 'Save as…',
    unsignedName: (name: string) => `${name} (unsigned)`,
    noPicture: (name: string) => `“${name}” cannot be read as a picture.`,
    pictures: 'Pictures',
    pdfFiles: 'PDF files',
    allFiles: 'All files that can be opened',
  },
  {
    openShort: 'Otvori',
    save: 'Sačuvaj',
    passwordTitle: 'Potrebna je lozinka',
    passwordHint: (name: string) => `„${name}“ je zaštićen. Unesite lozinku da biste ga otvorili.`,
    password: 'Lozinka',
    unsavedTitle: (name: string) => `Sačuvati izmene u dokumentu „${name}“?`,
    unsavedHint: 'Ako ih ne sačuvate, izmene će biti izgubljene.',
    newTitle: (name: string) => `Sačuvati „${name}“?`,
    newHint: 'Još nigde nije sačuvan. Ako ga ne sačuvate, biće izgubljen.',
    unsavedTogether: (count: number) =>
      `Sačuvati izmene u ${serbianCount(count, 'dokumentu', 'dokumenta', 'dokumenata')}?`,
    saveAll: 'Sačuvaj sve',
    untitled: 'Bez naslova',
    dontSave: 'Ne čuvaj',
    stillWorking: (title: string) =>
      `„${title}“ još traje. Ako sada zatvorite, datoteke će nedostajati ili biti nepotpune.`,
    stillChanging: (title: string) =>
      `„${title}“ još traje. Ako sada zatvorite, prekida se.`,
    closeAnyway: 'Ipak zatvori',
    opened: (name: string) => `„${name}“ je otvoren u svojoj kartici.`,
    show: 'Prikaži',
    saved: (name: string) => `„${name}“ je sačuvan.`,
    isOpen: (name: string) =>
      `„${name}“ je otvoren u kartici. Prvo ga zatvorite ili izaberite drugo ime.`,
    changedTitle: (name: string) => `Datoteka „${name}“ je izmenjena otkako ste je otvorili`,
    changedHint:
      'Izmenio ju je drugi program, ili ste je potpisali, zaštitili ili smanjili pod istim imenom. Čuvanje bi sada zamenilo tu datoteku.',
    replace: 'Zameni',
    couldNotOpen: (name: string, reason: string) => `„${name}“ ne može da se otvori. ${reason}`,
    hasNoPages: 'Nema nijednu stranu.',
    couldNotSave: (name: string, reason: string) => `„${name}“ ne može da se sačuva. ${reason}`,
    savedWithoutTyped: (name: string) => `„${name}“ je sačuvan, ali bez onoga što ste kucali.`,
    savedWithoutDrawings: (name: string, reason: string) =>
      `„${name}“ je sačuvan, ali bez onoga što ste nacrtali. ${reason}`,
    withDrawings: (name: string) => `${name} (sa crtežima)`,
    staysSigned: (name: string) =>
      `„${name}“ je potpisan i ostaje kakav jeste. Izaberite drugo ime za kopiju sa crtežima.`,
    isCutOff:
      'Kraj ove datoteke nedostaje, a s njim možda i neke strane. Čuvanje pravi novu datoteku, pa ova ostaje kakva jeste.',
    lacksPages:
      'Ova datoteka ima manje strana nego što u njoj piše, pa su neke možda izgubljene. Čuvanje pravi novu datoteku, pa ova ostaje kakva jeste.',
    lacksParts:
      'Delovi ove datoteke su oštećeni, pa na stranama možda nešto nedostaje. Čuvanje pravi novu datoteku, pa ova ostaje kakva jeste.',
    copyName: (name: string) => `${name} (kopija)`,
    saveAs: 'Sačuvaj kao…',
    unsignedName: (name: string) => `${name} (bez potpisa)`,
    noPicture: (name: string) => `„${name}“ nije slika koja može da se pročita.`,
    pictures: 'Slike',
    pdfFiles: 'PDF datoteke',
    allFiles: 'Sve datoteke koje mogu da se otvore',
  },
);
