import { texts } from '../../language/language';

export const text = texts({
  title: ['Protect with a password', 'Zaštiti lozinkom'],
  openPassword: ['Password to open the document', 'Lozinka za otvaranje dokumenta'],
  openPasswordHint: [
    'Nobody can read the document without it. It cannot be recovered.',
    'Bez nje niko ne može da čita dokument. Ne može da se povrati.',
  ],
  repeat: ['Repeat the password', 'Ponovite lozinku'],
  differs: ['The two passwords are not the same.', 'Lozinke nisu iste.'],
  restrict: ['Limit what others may do', 'Ograniči šta drugi smeju'],
  ownerPassword: ['Password that lifts the limits', 'Lozinka koja ukida ograničenja'],
  ownerPasswordHint: [
    'Without it nobody can lift them again, not even you.',
    'Bez nje ih niko više ne može ukinuti, pa ni vi.',
  ],
  allowed: ['Allowed', 'Dozvoljeno'],
  print: ['Print', 'Štampanje'],
  copy: ['Copy text and pictures', 'Kopiranje teksta i slika'],
  modify: ['Change the content', 'Menjanje sadržaja'],
  annotate: ['Add comments', 'Dodavanje komentara'],
  fillForms: ['Fill in forms', 'Popunjavanje obrazaca'],
  assemble: ['Insert, delete and rotate pages', 'Umetanje, brisanje i rotiranje strana'],
  protect: ['Choose name and protect…', 'Izaberi ime i zaštiti…'],
  suffix: ['protected', 'zaštićen'],
  saved: (name: string) => [
    `The protected copy is saved as “${name}”.`,
    `Zaštićena kopija je sačuvana kao „${name}“.`,
  ],
});
