import type { Rect } from './boxes';
import { command, documentCommand, invoke } from './command';
import type { AprLock, SigningProfile } from './portals';

/** What the program has found out about one signature. */
export interface SignatureReport {
  fieldName: string;
  signerCommonName: string | null;
  signerSubject: string;
  /** What people may take the name for, as it looks and as it is read. */
  signerGuises: string[];
  signerIssuer: string;
  /** Who issued the certificate, as people call them. */
  issuerName: string;
  /** Of the certificate: any other one can bear the same names. Empty where it is missing. */
  signerFingerprint: string;
  /** A PDF date, as the signer claims it. */
  signingTime: string | null;
  reason: string | null;
  location: string | null;
  validity: 'valid' | 'invalidDigest' | 'unknown';
  /** Whether somebody vouches for the signer's name. */
  trusted: boolean;
  documentIntact: boolean;
  /** Nothing follows that the reader would see. */
  coversWholeDocument: boolean;
  /** Why a signature cannot be checked, or does not hold, though nobody changed the document. */
  obstacle:
    | 'certificateIsMissing'
    | 'methodIsUnknown'
    | 'partIsUnsigned'
    | 'hasSecondReading'
    | null;
  /** Of the signer's certificate when it was used. Nobody vouches for one that is exchangeable. */
  certificateFlaw: 'expired' | 'notYetValid' | 'exchangeable' | null;
  /** All findings, in English. */
  message: string;
  subFilter: string | null;
  padesLevel: string | null;
  /** Such as 2026-01-31T12:00:00Z. */
  timestamp: string | null;
  qualifiedStatus: 'qualified' | 'notQualified' | 'indeterminate';
  qualifiedMessageKey: string;
  /** How the national trusted list stands to the certificate's issuer, and that one's name there. */
  serviceStatus: 'granted' | 'withdrawn' | 'unknown' | 'unsupportedForeign';
  serviceIdentity: string | null;
  revocationStatus: 'valid' | 'revoked' | 'invalid' | 'indeterminate';
  fieldLocked: boolean;
  docMdpCertified: boolean;
  /** The signer allows anybody to add some. */
  takesComments: boolean;
  validationTimeBasis: 'trustedTimestamp' | 'unprovenSigningTime';
  /** All that came later, as it was allowed. Whatever it is, it can say anything. */
  laterAdditions: LaterAddition[];
  /** Of all that came later: what stands there looks like a part of the document. Some of it with a
   * signature, whose field is named then. The page may show the colour of marks by itself. */
  laterPlaces: LaterPlace[];
  /** Of the file, in bytes, when this signature was made. */
  signedLength: number;
  /** Pages of which a later signature, with this field, hides a part. */
  coveredLater: { page: number; fieldName: string }[];
}

export interface LaterPlace {
  page: number;
  fieldName: string;
  isPagePink: boolean;
  rect: Rect;
}

export interface LaterAddition {
  kind: 'comment' | 'field' | 'signature';
  fieldName: string;
  /** Null where it is not seen. */
  page: number | null;
  /** Other programs may show something else there. */
  isUnclear: boolean;
}

/** Where a signature can be seen, on the page as displayed. */
export interface SignatureBox {
  fieldName: string;
  page: number;
  rect: Rect;
  /** Somebody had signed before, visibly or not. */
  isLater: boolean;
}

/** In the order in which they were made. */
export const validateSignatures = documentCommand<{ documentId: string; signatures: SignatureReport[] }>(
  'validate_signatures',
);

/**
 * Pictures of the pages show from then on what was signed, and what came later in these places only.
 * "same" where nothing follows the signature; "more" where the file would show others more than that,
 * and so shows it here, too.
 */
export const showAsSigned = documentCommand<
  'same' | 'signed' | 'more',
  { signedLength: number; later: readonly { page: number; rect: Rect }[] }
>('show_as_signed');

export const listSignatureBoxes = documentCommand<SignatureBox[]>('list_signature_widgets');

interface SignRequest {
  documentId: string;
  certificateId: string;
  appearance: 'visible' | 'invisible';
  /** On the page as displayed. */
  rect: (Rect & { page: number }) | null;
  signerName: string;
  reason: string;
  location: string;
  contactInfo: string;
  /** Of the words in the box. */
  language: BoxLanguage;
  outputPath: string;
  pin: string | null;
  timestamp: boolean;
  tsaUrl: string;
  embedLtv: boolean;
  /** Only for portals, with what their check has prepared. */
  profile?: SigningProfile;
  aprLock?: AprLock;
  preflightId?: string;
}

export type BoxLanguage = 'en' | 'sr-Latn' | 'sr-Cyrl';

export interface SignatureMade {
  outputPath: string;
  fieldName: string;
  timestamped: boolean;
  /** By a server that is known to be qualified. Others prove nothing by themselves. */
  timestampQualified: boolean | null;
  /** All that is needed to check the signature in later years. */
  ltvEmbedded: boolean;
  /** Otherwise, what is missing for these certificates, where it was asked for. */
  ltvMissing: { certificate: string; data: 'issuer' | 'revocation' }[];
}

export const signPdf = command<SignatureMade, { request: SignRequest }>('sign_pdf');

/** In points from its lower left corner. */
export interface SignatureCard {
  width: number;
  height: number;
  margin: number;
  /** Where a line parts the large name from the details. */
  split: number | null;
  /** Polygons: x, y, x, y... */
  logo: number[][];
  /** `y` is that of the baseline; `gray` goes from 0, black, to 1. */
  texts: { text: string; isBold: boolean; gray: number; size: number; x: number; y: number }[];
}

/** What a visible signature of this size, in points, would show if it were made now. */
export const signatureCard = (wanted: {
  width: number;
  height: number;
  name: string;
  reason: string;
  location: string;
  language: BoxLanguage;
}) => invoke<SignatureCard>('signature_card', wanted);
