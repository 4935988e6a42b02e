import { computed, effect, signal } from '@preact/signals';
import { type FormField, type FormListing, listFormFields } from '../bridge/forms';
import { contentReading } from '../documents/content-reading';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument, Page } from '../documents/open-document';
import { type Rect, placeTold, seenRect } from '../viewer/places';
import { text } from './texts';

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

/** Of the kinds that people fill in. */
export const holdsValue = ({ kind }: FormField) =>
  ['text', 'checkbox', 'radioButton', 'comboBox', 'listBox'].includes(kind);

/** What a field is called where its own words say little. */
export const nameOf = ({ tooltip, fieldName }: FormField) => tooltip || fieldName || text().field;

export const fieldKey = (page: Page, name: string, among: number) => `${page.id} ${name} ${among}`;

const readingOf = contentReading(listFormFields);
const none: readonly PlacedField[] = [];

/** The form fields of a document, with where they are seen on its pages. */
class Fields {
  /** In the order of the Tab key; none as long as they are not known. */
  readonly all = computed(() => this.#placed.value ?? none);
  readonly areKnown = computed(
    () => this.#placed.value !== undefined || this.#reading.failure.value !== undefined,
  );
  readonly listing = computed<FormListing | undefined>(() => this.#reading.value.value);
  #placed = signal<readonly PlacedField[] | undefined>(undefined);
  #byPage = computed(() => {
    const pages = new Map<number, PlacedField[]>();
    for (const placed of this.all.value) {
      const onPage = pages.get(placed.page.id);
      if (onPage) onPage.push(placed);
      else pages.set(placed.page.id, [placed]);
    }
    return pages;
  });
  #reading;

  constructor(private document: OpenDocument) {
    this.#reading = readingOf(document);
    const listed = ({ fields }: FormListing) => fields.map((field) => [field.page, field] as const);
    placeTold(document, this.#reading.value, listed, (found) => {
      const sameNames = new Map<string, number>();
      this.#placed.value = found.map(([field, page, place]) => {
        const name = `${page.id} ${field.fieldName}`;
        const among = sameNames.get(name) ?? 0;
        sameNames.set(name, among + 1);
        const rect = seenRect(place, 'media', field.rect);
        return { key: fieldKey(page, field.fieldName, among), among, page, rect, field };
      });
    });
  }

  /** All of them after their next change. */
  next() {
    const former = this.all.peek();
    return new Promise<typeof former>((resolve) => {
      const stop = effect(() => {
        if (this.all.value === former) return;
        resolve(this.all.value);
        queueMicrotask(() => stop());
      });
    });
  }

  onPage(page: Page) {
    return this.#byPage.value.get(page.id) ?? none;
  }

  find(key: string) {
    return this.all.peek().find((placed) => placed.key === key);
  }

  /** The answer to a change of values tells the fields, too. */
  tell(listing: FormListing) {
    this.#reading.tell(listing);
  }

  /** For the first command of a change: others may have gone before it, and then the form is asked again. */
  async now(placed: PlacedField): Promise<FormField | undefined> {
    const isKnown = this.#reading.isOf(this.document.formerVersion);
    const listing = isKnown ? this.#reading.value.peek()! : await listFormFields(this.document.id);
    const { page, field, among } = placed;
    const number = this.document.pages.peek().findIndex(({ id }) => id === page.id);
    const isAlike = (one: FormField) => one.page === number && one.fieldName === field.fieldName;
    return listing.fields.filter(isAlike)[among];
  }
}

export const fieldsOf = ofDocument((document) => new Fields(document));
