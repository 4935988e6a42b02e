import { type Signal, computed, effect, signal } from '@preact/signals';
import { isFailure } from '../bridge/failure-text';
import {
  type SignatureBox,
  type SignatureReport,
  listSignatureBoxes,
  showAsSigned,
  validateSignatures,
} from '../bridge/signatures';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument } from '../documents/open-document';
import { whyForbidden } from '../documents/permissions';
import { withRecordedDrawings } from '../drawings/annotated';
import { currentViewer } from '../viewer/viewer-view';
import { showTab } from '../workspace/places';
import { asChanged, isSound, worstFinding } from './judgement';
import { lastOfEach, unawareSigner } from './later';
import { isSigned } from './signed';
import { text } from './texts';

/**
 * What is known of the signatures of a document, which are checked beside the reading. The verdict is
 * on the file that a save would write now, and is asked for anew with every change.
 */
export class SignatureCheck {
  #checked = signal<{ state: number; reports: readonly SignatureReport[] } | undefined>(undefined);
  /** None until the signatures are checked, nor while it isn't known what became of an unchanged document. */
  readonly reports = computed(() => {
    const { state, reports } = this.#checked.value ?? {};
    const isOutdated = state !== this.document.state;
    return reports && isOutdated && worstFinding(reports) === 'unchanged' ? undefined : reports;
  });
  /** Also while a change is being checked. */
  readonly areSound = computed(() => {
    const { reports } = this.#checked.value ?? {};
    return reports !== undefined && isSound(worstFinding(reports));
  });
  /** Only by the user's own drawings: without them the document is the one that was signed. */
  readonly isChangedByDrawings = computed(
    () => this.reports.value !== undefined && !this.areSound.value && this.#isWhole === true,
  );
  /** Whether comments can be added to what was signed, also where one of the user's covers too much. */
  readonly takesComments = computed(() => {
    const wasSound = this.areSound.value || this.isChangedByDrawings.value;
    return wasSound && this.#checked.value!.reports.every(({ takesComments }) => takesComments);
  });
  readonly failure = signal<unknown>(undefined);
  readonly boxes = signal<readonly SignatureBox[]>([]);
  /** The field name of the one that is looked at. */
  readonly chosen: Signal<string | undefined> = signal(undefined);
  /** Whether others see no more than the signed pages that are shown here, once these are. */
  #isWhole?: boolean;
  #isRunning = false;

  constructor(private document: OpenDocument) {
    effect(() => {
      if (document.state !== this.#checked.peek()?.state) void this.#run();
    });
  }

  again() {
    this.#checked.value = undefined;
    this.#isWhole = undefined;
    return this.#run();
  }

  async #run() {
    if (this.#isRunning) return;
    this.#isRunning = true;
    let state: number;
    do {
      state = this.document.state;
      await this.#check(state);
    } while (state !== this.document.state);
    this.#isRunning = false;
  }

  async #check(state: number) {
    this.failure.value = undefined;
    // Where they are is no reason to keep quiet about what they are worth.
    listSignatureBoxes(this.document.id).then((boxes) => (this.boxes.value = boxes), () => {});
    try {
      const { signatures } = await withRecordedDrawings(this.document, (id) => validateSignatures(id));
      if (isSound(worstFinding(signatures))) this.#isWhole ??= await this.#showAsSigned(signatures);
      const reports = this.#isWhole === false ? signatures.map(asChanged) : signatures;
      this.#checked.value = { state, reports };
    } catch (failure) {
      // Fields whose signatures are empty: nothing went wrong, there is just nothing to check.
      const isEmpty = isFailure(failure, 'NoSignatures');
      this.#checked.value = isEmpty ? { state, reports: [] } : undefined;
      if (!isEmpty) this.failure.value = failure;
    }
  }

  /**
   * What isn't marked as new is then what was signed, however the file draws it. Answers false for a
   * file that would show something else to others.
   */
  async #showAsSigned(reports: readonly SignatureReport[]) {
    const { signedLength, laterPlaces: later } = unawareSigner(reports) ?? lastOfEach(reports)[0]!;
    const shown = await showAsSigned(this.document.id, { signedLength, later });
    if (shown === 'signed') this.document.redraw();
    return shown !== 'more';
  }

  /** Brings its box into view, if it has one. */
  show(fieldName: string) {
    this.chosen.value = fieldName;
    const box = this.boxes.value.find((other) => other.fieldName === fieldName);
    if (box) currentViewer.value?.reveal(box.page, box.rect);
  }

  /** Opens what is known of it, beside the document. */
  open(fieldName?: string) {
    this.chosen.value = fieldName;
    showTab('signatures');
  }
}

/** Begins to check when first asked. Only for signed documents. */
export const checkOf = ofDocument((document) => new SignatureCheck(document));

/** Comments are no part of what was signed, and most signers allow them. */
export function whyNotCommented(document: OpenDocument) {
  const isClosed = isSigned(document) && (document.encrypted || !checkOf(document).takesComments.value);
  return isClosed ? text().cannotChange : whyForbidden(document, 'annotate');
}
