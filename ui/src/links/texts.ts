import { texts } from '../language/language';

export const text = texts(
  {
    title: 'Open this address?',
    hint: 'The document wants to open it outside this program:',
    cancel: 'Cancel',
    open: 'Open',
  },
  {
    title: 'Otvoriti ovu adresu?',
    hint: 'Dokument hoće da je otvori izvan ovog programa:',
    cancel: 'Odustani',
    open: 'Otvori',
  },
);
