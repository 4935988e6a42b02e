import { type Signal, signal } from '@preact/signals';
import {
  type SignatureBox,
  type SignatureReport,
  listSignatureBoxes,
  validateSignatures,
} from '../bridge/signatures';
import type { OpenDocument } from '../documents/open-document';
import { currentViewer } from '../viewer/viewer-view';
import { showTab } from '../workspace/places';

/** What is known of the signatures of a document, whose file is checked beside the reading. */
class SignatureCheck {
  /** None until they are checked. */
  readonly reports = signal<readonly SignatureReport[] | undefined>(undefined);
  readonly failure = signal<unknown>(undefined);
  readonly boxes = signal<readonly SignatureBox[]>([]);
  /** The field name of the one that is looked at. */
  readonly chosen: Signal<string | undefined> = signal(undefined);

  constructor(private document: OpenDocument) {
    void this.run();
  }

  async run() {
    this.reports.value = undefined;
    this.failure.value = undefined;
    const { id } = this.document;
    // Where they are is no reason to keep quiet about what they are worth.
    listSignatureBoxes(id).then((boxes) => (this.boxes.value = boxes), () => {});
    try {
      this.reports.value = (await validateSignatures(id)).signatures;
    } catch (failure) {
      // Fields whose signatures are empty: nothing went wrong, there is just nothing to check.
      if (String(failure).endsWith('no signatures found in PDF')) this.reports.value = [];
      else this.failure.value = failure;
    }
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

const checks = new WeakMap<OpenDocument, SignatureCheck>();

/** Begins to check when first asked. Only for signed documents. */
export function checkOf(document: OpenDocument) {
  let check = checks.get(document);
  if (!check) checks.set(document, (check = new SignatureCheck(document)));
  return check;
}
