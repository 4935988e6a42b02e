import { computed, effect, signal } from '@preact/signals';
import { type FormField, type FormListing, listFormFields } from '../bridge/forms';
import { contentReading } from '../documents/content-reading';
import type { OpenDocument, Page } from '../documents/open-document';
import { knownPlaces } from '../viewer/known-places';
import { type Rect, seenRect } from '../viewer/places';

/** A field with its place on the page as displayed. */
export interface PlacedField {
  /** Stays with the field when others come and go, or the page moves. */
  key: string;
  /** Its place among those of the same name on the page. */
  among: number;
  page: Page;
  rect: Rect;
  field: FormField;
}

const readingOf = contentReading(listFormFields);
const none: readonly PlacedField[] = [];

/** The form fields of a document, with where they are seen on its pages. */
export class Fields {
  /** In the order of the Tab key; none as long as they are not known. */
  readonly all = computed(() => this.#placed.value);
  readonly listing = computed<FormListing | undefined>(() => this.#reading.value.value);
  #placed = signal(none);
  #told?: FormListing;
  #reading;

  constructor(private document: OpenDocument) {
    this.#reading = readingOf(document);
    effect(() => {
      const told = this.#reading.value.value;
      // Pages that have moved since then keep what is known of them until there is an answer.
      if (told && told !== this.#told) this.#place(told);
    });
  }

  find(key: string) {
    return this.#placed.peek().find((placed) => placed.key === key);
  }

  /** For a command on this field, inside of a change: others may have gone before it. */
  async now({ page, field, among }: PlacedField): Promise<FormField | undefined> {
    const number = this.document.pages.peek().findIndex(({ id }) => id === page.id);
    const listing = await listFormFields(this.document.id);
    const isAlike = (one: FormField) => one.page === number && one.fieldName === field.fieldName;
    return listing.fields.filter(isAlike)[among];
  }

  #place(told: FormListing) {
    // Most documents have no fields, and need not be asked for their pages.
    const places = told.fields.length > 0 ? knownPlaces(this.document).value : undefined;
    const pages = this.document.pages.peek();
    const sameNames = new Map<string, number>();
    const placed: PlacedField[] = [];
    for (const field of told.fields) {
      const page = pages[field.page];
      const place = page && places?.get(page.look);
      // They are about to come.
      if (!place) return;
      const name = `${page.id} ${field.fieldName}`;
      const among = sameNames.get(name) ?? 0;
      sameNames.set(name, among + 1);
      const rect = seenRect(place, 'media', field.rect);
      placed.push({ key: `${name} ${among}`, among, page, rect, field });
    }
    this.#told = told;
    this.#placed.value = placed;
  }
}

const known = new WeakMap<OpenDocument, Fields>();

export function fieldsOf(document: OpenDocument) {
  let fields = known.get(document);
  if (!fields) known.set(document, (fields = new Fields(document)));
  return fields;
}
