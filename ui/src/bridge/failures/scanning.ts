import type { FailureTexts } from '../failure-text';

export default {
  'Scanning is not available on this platform.': 'Ovaj način skeniranja ovde nije dostupan.',
  'The scanner service is not available.': 'Skeniranje nije dostupno.',
  'Could not open the scanner.': 'Skener ne može da se otvori.',
  'That scanner is no longer available.': 'Taj skener više nije dostupan.',
  'Open the scanner first.': 'Prvo izaberite skener.',
  'The scanner is busy.': 'Skener je zauzet.',
  'The scanner did not respond.': 'Skener se nije odazvao.',
  'The scanner stopped responding.': 'Skener se više ne odaziva.',
  'The scanner session was closed.': 'Skener je zatvoren.',
  'Scanning was interrupted.': 'Skeniranje je prekinuto.',
  'Paper is jammed in the scanner.': 'Papir se zaglavio u skeneru.',
  'The document feeder is empty.': 'U ulagaču nema papira.',
  "The scanner's cover is open.": 'Poklopac skenera je otvoren.',
  'You have no permission to use this scanner.': 'Nemate dozvolu da koristite ovaj skener.',
  'The connection to the scanner is broken.': 'Veza sa skenerom ne radi.',
  'There is not enough memory to scan.': 'Nema dovoljno memorije za skeniranje.',
  'The scanner reported an error.': 'Skener je prijavio grešku.',
  'The scanner sends pages in an unknown format.': 'Skener šalje strane u nepoznatom obliku.',
  'The scanner did not send the whole page.': 'Skener nije poslao celu stranu.',
  'The scanned page is too large.': 'Skenirana strana je prevelika.',
} satisfies FailureTexts;
