import { texts } from '../../language/language';

export const text = texts(
  {
    title: 'Unlock',
    dialogTitle: (name: string) => `Remove the protection of “${name}”`,
    explanation: 'Makes a copy that opens without a password and has no limits.',
    password: 'Password of the document',
    unlock: 'Choose name and unlock…',
    suffix: 'unlocked',
    saved: (name: string) => `The unlocked copy is saved as “${name}”.`,
    notProtected: (name: string) => `“${name}” is not protected.`,
  },
  {
    title: 'Otključaj',
    dialogTitle: (name: string) => `Uklanjanje zaštite sa „${name}“`,
    explanation: 'Pravi kopiju koja se otvara bez lozinke i nema ograničenja.',
    password: 'Lozinka dokumenta',
    unlock: 'Izaberi ime i otključaj…',
    suffix: 'otključan',
    saved: (name: string) => `Otključana kopija je sačuvana kao „${name}“.`,
    notProtected: (name: string) => `„${name}“ nije zaštićen.`,
  },
);
