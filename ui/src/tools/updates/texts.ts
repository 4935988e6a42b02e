import { texts } from '../../language/language';

export const text = texts({
  label: ['Version', 'Verzija'],
  running: (version: string) => [`This is OrvanPDF ${version}.`, `Ovo je OrvanPDF ${version}.`],
  check: ['Check for updates', 'Potraži novu verziju'],
  checking: ['Checking…', 'Provera…'],
  newest: (version: string) => [
    `OrvanPDF ${version} is the newest version.`,
    `OrvanPDF ${version} je najnovija verzija.`,
  ],
  available: (version: string) => [`OrvanPDF ${version} is available`, `Dostupan je OrvanPDF ${version}`],
  install: ['Download and install', 'Preuzmi i instaliraj'],
  noNotes: ['A newer version than yours.', 'Novija verzija od vaše.'],
  handedOver: (version: string) => [
    `The installation has opened in a window of its own. When it is done, restart OrvanPDF to use version ${version}.`,
    `Instalacija je otvorena u svom prozoru. Kada se završi, ponovo pokrenite OrvanPDF da biste koristili verziju ${version}.`,
  ],
  restart: ['Restart', 'Pokreni ponovo'],
});
