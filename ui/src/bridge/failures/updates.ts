import type { FailureTexts } from '../failure-text';

export default {
  'The server for updates cannot be reached: {}': 'Server sa novim verzijama nije dostupan: {}',
  'The server for updates answered: {}': 'Server sa novim verzijama je odgovorio: {}',
  'The information about updates cannot be read.': 'Podaci o novim verzijama ne mogu da se pročitaju.',
  'The update is not signed by the makers of OrvanPDF. Nothing was installed.':
    'Novu verziju nisu potpisali autori programa OrvanPDF. Ništa nije instalirano.',
  "The update is ready in {}, but the system's installer could not be started: {}":
    'Nova verzija je spremna u {}, ali instalacija nije mogla da se pokrene: {}',
  'This version is not newer than the one that is running.':
    'Ova verzija nije novija od one koja je pokrenuta.',
  'Updates are not set up in this build.': 'Ovo izdanje programa nema podešeno ažuriranje.',
} satisfies FailureTexts;
