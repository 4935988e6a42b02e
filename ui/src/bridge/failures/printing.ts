import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  'The owner password is needed to print this PDF.': [
    'Printing this PDF needs the password that lifts its limits.',
    'Za štampanje ovog PDF-a potrebna je lozinka koja ukida ograničenja.',
  ],
  'Could not open printer settings: {}': 'Podešavanja štampača nisu otvorena: {}',
  'Poster tile grid is invalid.': 'Mreža delova postera nije ispravna.',
  'Poster tile position is outside the grid.': 'Deo postera je van mreže.',
  'Poster tile overlap cannot be negative.': 'Preklapanje delova postera ne može biti negativno.',
  'Poster tile label is missing.': 'Nedostaje oznaka dela postera.',
  'Poster tiling is currently available with native Windows printing only.':
    'Štampanje postera u delovima zasad je moguće samo na Windowsu.',
  'Choose a printer before printing.': 'Prvo izaberite štampač.',
  'There are no printable sheets.': ['There is nothing to print.', 'Nema šta da se štampa.'],
  'Printable sheet has no identifier.': 'List za štampanje nema oznaku.',
  'Printable sheet number must start at 1.': 'Brojevi listova počinju od 1.',
  'Printable sheet page number is inconsistent.': 'Broj strane na listu za štampanje nije ispravan.',
  'Printable sheet source size is invalid.': 'Veličina strane za štampanje nije ispravna.',
  'Printable sheet paper size is invalid.': 'Veličina papira nije ispravna.',
  'Printable sheet placement is invalid.': 'Položaj strane na papiru nije ispravan.',
  ...alike(
    ['The computer’s print service cannot be used: {}', 'Servis za štampanje ne može da se koristi: {}'],
    'Could not run lp: {}',
    'Could not run lpstat: {}',
  ),
  'Could not send print job: {}': [
    'The printer did not take the document: {}',
    'Štampač nije primio dokument: {}',
  ],
  'Could not query default printer: {}': [
    'The usual printer could not be found: {}',
    'Podrazumevani štampač nije pronađen: {}',
  ],
  'Could not list printers: {}': [
    'The printers could not be found: {}',
    'Štampači nisu mogli da se nađu: {}',
  ],
} satisfies FailureTexts;
