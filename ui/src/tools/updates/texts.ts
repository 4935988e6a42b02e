import { texts } from '../../language/language';

export const text = texts(
  {
    label: 'Version',
    running: (version: string) => `This is OrvanPDF ${version}.`,
    check: 'Check for updates',
    checking: 'Checking…',
    newest: (version: string) => `OrvanPDF ${version} is the newest version.`,
    available: (version: string) => `OrvanPDF ${version} is available`,
    install: 'Download and install',
    noNotes: 'A newer version than yours.',
    handedOver: (version: string) =>
      `The installation has opened in a window of its own. When it is done, restart OrvanPDF to use version ${version}.`,
    restart: 'Restart',
  },
  {
    label: 'Verzija',
    running: (version: string) => `Ovo je OrvanPDF ${version}.`,
    check: 'Potraži novu verziju',
    checking: 'Provera…',
    newest: (version: string) => `OrvanPDF ${version} je najnovija verzija.`,
    available: (version: string) => `Dostupan je OrvanPDF ${version}`,
    install: 'Preuzmi i instaliraj',
    noNotes: 'Novija verzija od vaše.',
    handedOver: (version: string) =>
      `Instalacija je otvorena u svom prozoru. Kada se završi, ponovo pokrenite OrvanPDF da biste koristili verziju ${version}.`,
    restart: 'Pokreni ponovo',
  },
);
