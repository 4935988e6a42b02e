import { texts } from '../language/language';

/** Texts about opening, saving and closing. */
export const text = texts(
  {
    openShort: 'Open',
    save: 'Save',
    cancel: 'Cancel',
    passwordTitle: 'Password needed',
    passwordHint: (name: string) => `“${name}” is protected. Enter its password to open it.`,
    password: 'Password',
    unsavedTitle: (name: string) => `Save changes to “${name}”?`,
    unsavedHint: 'If you don’t save, your changes will be lost.',
    dontSave: 'Don’t save',
    stillWorking: (title: string) =>
      `“${title}” is still under way. If you close now, its files will be missing or incomplete.`,
    closeAnyway: 'Close anyway',
    saved: (name: string) => `“${name}” is saved.`,
    openElsewhere: (name: string) =>
      `“${name}” is open in another tab. Close it there first, or choose another name.`,
    couldNotOpen: (name: string, reason: string) => `“${name}” could not be opened. ${reason}`,
    couldNotSave: (name: string, reason: string) => `“${name}” could not be saved. ${reason}`,
    saveAs: 'Save as…',
    unsignedName: (name: string) => `${name} (unsigned)`,
    pdfFiles: 'PDF files',
    allFiles: 'All files that can be opened',
  },
  {
    openShort: 'Otvori',
    save: 'Sačuvaj',
    cancel: 'Odustani',
    passwordTitle: 'Potrebna je lozinka',
    passwordHint: (name: string) => `„${name}“ je zaštićen. Unesite lozinku da biste ga otvorili.`,
    password: 'Lozinka',
    unsavedTitle: (name: string) => `Sačuvati izmene u dokumentu „${name}“?`,
    unsavedHint: 'Ako ih ne sačuvate, izmene će biti izgubljene.',
    dontSave: 'Ne čuvaj',
    stillWorking: (title: string) =>
      `„${title}“ još traje. Ako sada zatvorite, datoteke će nedostajati ili biti nepotpune.`,
    closeAnyway: 'Ipak zatvori',
    saved: (name: string) => `„${name}“ je sačuvan.`,
    openElsewhere: (name: string) =>
      `„${name}“ je otvoren u drugoj kartici. Prvo ga tamo zatvorite ili izaberite drugo ime.`,
    couldNotOpen: (name: string, reason: string) => `„${name}“ ne može da se otvori. ${reason}`,
    couldNotSave: (name: string, reason: string) => `„${name}“ ne može da se sačuva. ${reason}`,
    saveAs: 'Sačuvaj kao…',
    unsignedName: (name: string) => `${name} (bez potpisa)`,
    pdfFiles: 'PDF datoteke',
    allFiles: 'Sve datoteke koje mogu da se otvore',
  },
);
