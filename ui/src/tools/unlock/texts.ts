import { texts } from '../../language/language';

export const text = texts({
  title: ['Unlock', 'Otključaj'],
  dialogTitle: (name: string) => [`Remove the protection of “${name}”`, `Uklanjanje zaštite sa „${name}“`],
  explanation: [
    'Makes a copy that opens without a password and has no limits.',
    'Pravi kopiju koja se otvara bez lozinke i nema ograničenja.',
  ],
  password: ['Password of the document', 'Lozinka dokumenta'],
  unlock: ['Choose name and unlock…', 'Izaberi ime i otključaj…'],
  suffix: ['unlocked', 'otključan'],
  saved: (name: string) => [
    `The unlocked copy is saved as “${name}”.`,
    `Otključana kopija je sačuvana kao „${name}“.`,
  ],
  notProtected: (name: string) => [`“${name}” is not protected.`, `„${name}“ nije zaštićen.`],
});
