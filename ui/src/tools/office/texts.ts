import { texts } from '../../language/language';

export const text = texts({
  files: ['Word, Excel and PowerPoint files', 'Word, Excel i PowerPoint datoteke'],
  opening: ['Opening Word, Excel and PowerPoint files', 'Otvaranje Word, Excel i PowerPoint datoteka'],
  queued: ['Waiting for its turn…', 'Čeka na red…'],
  converting: ['Converting to PDF…', 'Pretvaranje u PDF…'],
  finishing: ['Finishing…', 'Završavanje…'],
  fileOf: (number: number, total: number) => [`File ${number} of ${total}`, `Datoteka ${number} od ${total}`],
  needed: [
    'To open this file, OrvanPDF needs a program that converts Word, Excel and PowerPoint files.',
    'Za otvaranje ove datoteke potreban je program koji pretvara Word, Excel i PowerPoint datoteke.',
  ],
  system: [
    'Word, Excel and PowerPoint files are converted by the LibreOffice of your system.',
    'Word, Excel i PowerPoint datoteke pretvara LibreOffice sa vašeg sistema.',
  ],
  chosen: [
    'Word, Excel and PowerPoint files are converted by the program that ORVANPDF_SOFFICE_BIN names.',
    'Word, Excel i PowerPoint datoteke pretvara program koji navodi ORVANPDF_SOFFICE_BIN.',
  ],
  installed: (version: string) => [
    `Word, Excel and PowerPoint files are converted by the converter, version ${version}.`,
    `Word, Excel i PowerPoint datoteke pretvara program za pretvaranje, verzija ${version}.`,
  ],
  notInstalled: [
    'Word, Excel and PowerPoint files cannot be opened yet.',
    'Word, Excel i PowerPoint datoteke još ne mogu da se otvaraju.',
  ],
  outdated: (version: string) => [
    `The converter (version ${version}) is too old for this OrvanPDF.`,
    `Program za pretvaranje (verzija ${version}) je prestar za ovaj OrvanPDF.`,
  ],
  corrupted: ['The converter is damaged.', 'Program za pretvaranje je oštećen.'],
  advice: [
    'Install LibreOffice from your system’s packages.',
    'Instalirajte LibreOffice iz paketa svog sistema.',
  ],
  removeAdvice: [
    'Remove it, and install LibreOffice from your system’s packages.',
    'Uklonite ga i instalirajte LibreOffice iz paketa svog sistema.',
  ],
  install: ['Install…', 'Instaliraj…'],
  update: ['Update…', 'Ažuriraj…'],
  repair: ['Repair…', 'Popravi…'],
  removeQuestion: [
    'Remove the converter from this computer?',
    'Ukloniti program za pretvaranje sa ovog računara?',
  ],
  checkAgain: ['Check again', 'Proveri ponovo'],
  installTitle: ['Install the converter', 'Instalacija programa za pretvaranje'],
  offer: (version: string, size: string) => [
    `Version ${version} will be downloaded (${size}). It stays on this computer, and so do your files.`,
    `Biće preuzeta verzija ${version} (${size}). Ostaje na ovom računaru, kao i vaše datoteke.`,
  ],
  download: ['Install', 'Instaliraj'],
  downloaded: (received: string, total: string) => [
    `${received} of ${total} downloaded`,
    `Preuzeto ${received} od ${total}`,
  ],
  verifying: ['Checking the download…', 'Provera preuzete datoteke…'],
  installing: ['Installing…', 'Instaliranje…'],
});
