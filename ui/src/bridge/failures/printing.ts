import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default [
  [
    'The owner password is needed to print this PDF.',
    'Za štampanje ovog PDF-a potrebna je lozinka koja ukida ograničenja.',
    'Printing this PDF needs the password that lifts its limits.',
  ],
  ['Could not open printer settings: {}', 'Podešavanja štampača nisu otvorena: {}'],
  ['Poster tile grid is invalid.', 'Mreža delova postera nije ispravna.'],
  ['Poster tile position is outside the grid.', 'Deo postera je van mreže.'],
  ['Poster tile overlap cannot be negative.', 'Preklapanje delova postera ne može biti negativno.'],
  ['Poster tile label is missing.', 'Nedostaje oznaka dela postera.'],
  [
    'Poster tiling is currently available with native Windows printing only.',
    'Štampanje postera u delovima zasad je moguće samo na Windowsu.',
  ],
  ['Choose a printer before printing.', 'Prvo izaberite štampač.'],
  ['There are no printable sheets.', 'Nema šta da se štampa.', 'There is nothing to print.'],
  ['Printable sheet has no identifier.', 'List za štampanje nema oznaku.'],
  ['Printable sheet number must start at 1.', 'Brojevi listova počinju od 1.'],
  [
    'Printable sheet page number is inconsistent.',
    'Broj strane na listu za štampanje nije ispravan.',
  ],
  ['Printable sheet source size is invalid.', 'Veličina strane za štampanje nije ispravna.'],
  ['Printable sheet paper size is invalid.', 'Veličina papira nije ispravna.'],
  ['Printable sheet placement is invalid.', 'Položaj strane na papiru nije ispravan.'],
  ...alike(
    'Servis za štampanje ne može da se koristi: {}',
    'The computer’s print service cannot be used: {}',
    'Could not run lp: {}',
    'Could not run lpstat: {}',
  ),
  [
    'Could not send print job: {}',
    'Štampač nije primio dokument: {}',
    'The printer did not take the document: {}',
  ],
  [
    'Could not query default printer: {}',
    'Podrazumevani štampač nije pronađen: {}',
    'The usual printer could not be found: {}',
  ],
  [
    'Could not list printers: {}',
    'Štampači nisu mogli da se nađu: {}',
    'The printers could not be found: {}',
  ],
] satisfies FailureTexts;
