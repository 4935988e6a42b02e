import { signal } from '@preact/signals';
import * as commands from '../../bridge/portals';
import type { AprLock, PreflightCheck, SigningProfile } from '../../bridge/portals';
import { ofDocument } from '../../documents/of-document';
import type { OpenDocument } from '../../documents/open-document';
import type { Placement } from '../../signatures/asked-place';
import { type Choice, letGo } from './certificates';
import { text } from './portal-texts';
import { settings } from './settings';

/** For which portal a document is signed, and what its check has found. */
export class PortalPlan {
  readonly profile = signal<SigningProfile>('standard');
  readonly isLastSigner = signal(true);
  /** The person says that the document is a scan of an original. */
  readonly isDigitised = signal(false);
  /** Why nothing can be signed for portals here. */
  readonly obstacle = signal<unknown>(undefined);
  readonly isChecking = signal(false);
  #found = signal<{ checks: readonly PreflightCheck[]; isReady: boolean; circumstances: string } | undefined>(
    undefined,
  );

  constructor(private document: OpenDocument) {}

  choose(profile: SigningProfile) {
    this.profile.value = profile;
    this.obstacle.value = undefined;
    if (profile === 'standard') return;
    commands.refreshTrustList().catch((failure) => (this.obstacle.value = failure));
  }

  /** None until they are made, and after a change that could matter. */
  found(choice?: Choice, placement?: Placement) {
    const found = this.#found.value;
    return found?.circumstances === this.#circumstances(choice, placement) ? found : undefined;
  }

  /** For the list only: the signature is made with a check of its own. */
  async check(choice: Choice, placement?: Placement) {
    if (this.isChecking.peek()) return;
    this.isChecking.value = true;
    try {
      await this.document.typed.takeOverAll();
      await this.document.work;
      const certificate = await choice.load();
      try {
        await this.#preflight(this.document.id, certificate.id, choice, placement);
      } finally {
        letGo(choice, certificate);
      }
    } finally {
      this.isChecking.value = false;
    }
  }

  /**
   * What a request to sign needs for the portal. Fails when the check finds something. The document
   * may be a copy, with the drawings in it.
   */
  async prepare(documentId: string, certificateId: string, choice: Choice, placement?: Placement) {
    const profile = this.profile.peek();
    if (profile === 'standard') return {};
    const preflightId = await this.#preflight(documentId, certificateId, choice, placement);
    // Like a command that fails: with nothing but the text.
    if (!preflightId) return Promise.reject<never>(text().notReady);
    return { profile, aprLock: this.#lock(), preflightId };
  }

  async #preflight(
    documentId: string,
    certificateId: string,
    choice: Choice,
    placement?: Placement,
  ) {
    const circumstances = this.#circumstances(choice, placement);
    const page = this.document.indexOf(placement?.page);
    const { hasTimestamp, timestampServer } = settings.peek();
    const { preflightId, report } = await commands.preflightSigning({ request: {
      documentId,
      certificateId,
      profile: this.profile.peek(),
      rect: page < 0 ? null : { page, ...placement!.rect },
      aprLock: this.#lock(),
      timestamp: hasTimestamp,
      tsaUrl: timestampServer.trim(),
      digitizedOriginalAttestation: this.isDigitised.peek(),
    } });
    const isReady = preflightId !== null;
    this.#found.value = { checks: report.checks, isReady, circumstances };
    return preflightId;
  }

  #lock(): AprLock {
    if (this.profile.peek() !== 'apr') return 'notApplicable';
    return this.isLastSigner.peek() ? 'final' : 'intermediate';
  }

  #circumstances(choice?: Choice, placement?: Placement) {
    const { hasTimestamp, timestampServer } = settings.value;
    return JSON.stringify([
      choice?.key,
      placement?.page.id,
      this.profile.value,
      this.isDigitised.value,
      hasTimestamp && timestampServer.trim(),
      this.document.contentVersion,
    ]);
  }
}

export const portalPlanOf = ofDocument((document) => new PortalPlan(document));
