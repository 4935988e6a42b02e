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

export const loadCertificate = command<CertificateInfo, { path: string; password: string }>(
  'load_certificate',
);

export const unloadCertificate = command<null, { certificateId: string }>('unload_certificate');

export const listSystemCertificates = command<SystemCertificate[]>('list_system_certificates');

export const loadSystemCertificate = command<CertificateInfo, { certificateId: string }>(
  'load_system_certificate',
);

// Cards of all drivers that the system knows.

export const listCardCertificates = command<CardCertificate[]>('list_card_certificates');

export const loadCardCertificate = command<CertificateInfo, { slotId: number; certId: string }>(
  'load_card_certificate',
);

export const cardScanReport = command<string, { language: string }>('card_scan_report');
