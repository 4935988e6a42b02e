import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  'The owner password is needed to print this PDF.': [
    'Printing this PDF needs the password that lifts its limits.',
    'Za štampanje ovog PDF-a potrebna je lozinka koja ukida ograničenja.',
  ],
  'Could not open printer settings: {}': 'Podešavanja štampača nisu otvorena: {}',
  'Poster tiling is currently available with native Windows printing only.':
    'Štampanje postera u delovima zasad je moguće samo na Windowsu.',
  'Choose a printer before printing.': 'Prvo izaberite štampač.',
  'There are no printable sheets.': ['There is nothing to print.', 'Nema šta da se štampa.'],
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
