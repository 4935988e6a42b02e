import { command } from './command';

export interface CertificateInfo {
  /** Of a loaded certificate: what it is signed with. */
  id: string;
  subjectCommonName: string | null;
  subject: string;
  issuer: string;
  /** Such as "2031-05-04 09:07:00 UTC". */
  validTo: string;
  isExpired: boolean;
  isNotYetValid: boolean;
  keyUsage: string[];
  sha256Fingerprint: string;
  requiresPin: boolean;
}

interface SystemCertificate {
  certificateId: string;
  details: CertificateInfo;
  /** Its key can be used. */
  isAvailable: boolean;
}

interface CardCertificate {
  slotId: number;
  certId: string;
  tokenLabel: string;
  details: CertificateInfo;
}

export const loadCertificate = command<[path: string, password: string], CertificateInfo>(
  'load_certificate',
  'path',
  'password',
);

export const unloadCertificate = command<[certificateId: string], null>(
  'unload_certificate',
  'certificateId',
);

export const listSystemCertificates = command<[], SystemCertificate[]>('list_system_certificates');

export const loadSystemCertificate = command<[certificateId: string], CertificateInfo>(
  'load_system_certificate',
  'certificateId',
);

// Cards of all drivers that the system knows.

export const listCardCertificates = command<[], CardCertificate[]>('list_card_certificates');

export const loadCardCertificate = command<[slotId: number, certId: string], CertificateInfo>(
  'load_card_certificate',
  'slotId',
  'certId',
);

export const cardScanReport = command<[language: string], string>('card_scan_report', 'language');
