import { effect, signal } from '@preact/signals';
import { type FormField, listFormFields } from '../bridge/forms';
import { contentReading } from '../documents/content-reading';
import type { OpenDocument } from '../documents/open-document';
import { knownPlaces } from '../viewer/known-places';
import { seenRect } from '../viewer/places';
import type { Thing } from '../viewer/thing-selection';

/** A field where it is seen on its page. */
export interface PlacedField extends Thing<string> {
  /** As the commands know it; its `rect` is measured on the whole sheet. */
  field: FormField;
}

const readingOf = contentReading(listFormFields);

/** The form of a document, in the order of the Tab key. Filling and preparing it work on the same. */
export class FormFields {
  /**
   * The last answer; asked for anew after every change. One that a command has brought along can be
   * set ahead of it.
   */
  readonly listing;
  readonly failure;
  /** None until they are known. Fields of pages that have moved wait for the next answer. */
  readonly all = signal<readonly PlacedField[] | undefined>(undefined);

  constructor(private document: OpenDocument) {
    const reading = readingOf(document);
    this.listing = reading.value;
    this.failure = reading.failure;
    let placed: typeof this.listing.value;
    effect(() => {
      const listing = this.listing.value;
      if (!listing || listing === placed) return;
      const fields = this.#place(listing.fields);
      if (!fields) return;
      this.all.value = fields;
      placed = listing;
    });
  }

  /** None while the places of pages are still to come. */
  #place(fields: readonly FormField[]) {
    // Most documents have no form, and need not be asked for their pages.
    if (fields.length === 0) return [];
    const places = knownPlaces(this.document).value;
    const pages = this.document.pages.peek();
    const placed: PlacedField[] = [];
    for (const field of fields) {
      const page = pages[field.page];
      const place = page && places.get(page.look);
      if (!place) return undefined;
      const rect = seenRect(place, 'media', field.rect);
      placed.push({ key: `${page.id} ${field.annotIndex}`, page, rect, field });
    }
    return placed;
  }
}

const known = new WeakMap<OpenDocument, FormFields>();

export function formFieldsOf(document: OpenDocument) {
  let fields = known.get(document);
  if (!fields) known.set(document, (fields = new FormFields(document)));
  return fields;
}
