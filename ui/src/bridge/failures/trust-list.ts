import type { FailureTexts } from '../failure-text';

const unavailable = 'Srpska lista poverenja nije dostupna';

export default {
  'Serbian trust list unavailable: no address is set for it.': `${unavailable}: njena adresa nije podešena.`,
  'Serbian trust list unavailable: its address does not end with .xml.': `${unavailable}: njena adresa se ne završava sa .xml.`,
  'Serbian trust list unavailable: no certificate of its signer is set.': `${unavailable}: sertifikat njenog potpisnika nije podešen.`,
  "Serbian trust list unavailable: its signer's certificate cannot be read: {}": `${unavailable}: sertifikat njenog potpisnika ne može da se pročita: {}`,
  "Serbian trust list unavailable: its signer's certificate is damaged.": `${unavailable}: sertifikat njenog potpisnika je oštećen.`,
  'Serbian trust list unavailable: it cannot be downloaded: {}': `${unavailable}: ne može da se preuzme: {}`,
  'Serbian trust list unavailable: it does not match its digest.': `${unavailable}: ne odgovara svom kontrolnom zbiru.`,
  'Serbian trust list unavailable: it is damaged.': `${unavailable}: oštećena je.`,
  'Serbian trust list unavailable: no known signer has signed it as it is.': `${unavailable}: nijedan poznati potpisnik je nije potpisao u ovom obliku.`,
  'Serbian trust list unavailable: it has expired.': `${unavailable}: istekla je.`,
} satisfies FailureTexts;
