import { type Signal, computed, signal } from '@preact/signals';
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
import { currentViewer } from '../viewer/viewer-view';
import { showTab } from '../workspace/places';
import { asChanged, isSound, worstFinding } from './judgement';
import { lastOfEach, unawareSigner } from './later';

/** What is known of the signatures of a document, whose file is checked beside the reading. */
export class SignatureCheck {
  /** Of the document as it was opened, which is without what the user has drawn. */
  #checked = signal<readonly SignatureReport[] | undefined>(undefined);
  #isDrawnOn = computed(() => this.document.drawings.all.value.length > 0);
  /** Of what the user sees; none until the signatures are checked. */
  readonly reports = computed(() =>
    this.#isDrawnOn.value ? this.#checked.value?.map(asChanged) : this.#checked.value,
  );
  /** Only by the user's own drawings: without them the document is the one that was signed. */
  readonly isChangedByDrawings = computed(
    () =>
      this.#isDrawnOn.value &&
      this.#checked.value !== undefined &&
      isSound(worstFinding(this.#checked.value)),
  );
  readonly failure = signal<unknown>(undefined);
  readonly boxes = signal<readonly SignatureBox[]>([]);
  /** The field name of the one that is looked at. */
  readonly chosen: Signal<string | undefined> = signal(undefined);

  constructor(private document: OpenDocument) {
    void this.run();
  }

  async run() {
    this.#checked.value = undefined;
    this.failure.value = undefined;
    const { id } = this.document;
    // Where they are is no reason to keep quiet about what they are worth.
    listSignatureBoxes(id).then((boxes) => (this.boxes.value = boxes), () => {});
    try {
      const reports = (await validateSignatures(id)).signatures;
      const isWhole = !isSound(worstFinding(reports)) || (await this.#showAsSigned(reports));
      this.#checked.value = isWhole ? reports : reports.map(asChanged);
    } catch (failure) {
      // Fields whose signatures are empty: nothing went wrong, there is just nothing to check.
      if (isFailure(failure, 'NoSignatures')) this.#checked.value = [];
      else this.failure.value = failure;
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
