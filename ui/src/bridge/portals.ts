import type { Rect } from './boxes';
import { command } from './command';

/** What a document is signed for: in general, or for a portal of the Serbian government. */
export type SigningProfile = 'standard' | 'ceop' | 'apr' | 'euprava';

/** Of the business register: whether the document is closed with the signature. */
export type AprLock = 'notApplicable' | 'final' | 'intermediate';

interface PreflightRequest {
  documentId: string;
  certificateId: string;
  profile: SigningProfile;
  /** On the page as displayed. */
  rect: (Rect & { page: number }) | null;
  aprLock: AprLock;
  timestamp: boolean;
  tsaUrl: string;
  digitizedOriginalAttestation: boolean;
}

export interface PreflightCheck {
  /** Such as "document.text". */
  code: string;
  status: 'pass' | 'fail' | 'indeterminate' | 'notApplicable';
  basis: 'automated' | 'userAttestation';
}

interface Preflight {
  /** What the signature is made with; none unless everything is in order. */
  preflightId: string | null;
  report: { aggregateStatus: 'ready' | 'blocked' | 'indeterminate'; checks: PreflightCheck[] };
}

export const preflightSigning = command<Preflight, { request: PreflightRequest }>(
  'preflight_certificate_signing',
);

/** Fails with the reason why there is no list, by which portals judge certificates. */
export const refreshTrustList = command<unknown>('refresh_serbian_trust_list');
