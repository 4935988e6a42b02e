import { signal } from '@preact/signals';
import { failureText } from '../bridge/failure-text';
import * as commands from '../bridge/forms';
import type { FieldPatch, FormEdit, FormField } from '../bridge/forms';
import { ofDocument } from '../documents/of-document';
import { type OpenDocument, type Page, changedPage } from '../documents/open-document';
import { whyForbidden } from '../documents/permissions';
import { checkOf } from '../signatures/checking';
import { isSigned } from '../signatures/signed';
import type { TabStop } from '../viewer/layers';
import { pointer, startPageTool } from '../viewer/page-tool';
import { type PagePoint, holdsPoint, keepPlace } from '../viewer/places';
import { currentViewer } from '../viewer/viewer-view';
import { notifyFailure, warn, withdrawFailure, withdrawNews } from '../widgets/notices';
import { type PlacedField, fieldsOf, holdsValue, nameOf } from './fields';
import { isSignatureThere } from './signature-field';
import { text } from './texts';

/** What stands for a field on the screen, as long as its page is near. */
export interface FieldControl {
  focus(): void;
  click(): void;
}

interface Shortcoming {
  message: string;
  /** It holds as long as the field has this one. */
  value: string | null;
}

/** Names what is typed among the texts of the document. */
const typedName = (key: string) => `field ${key}`;

const valueOf = ({ value, selected }: FormField) => JSON.stringify([value, selected]);

/** Many hints end in a full stop, or in a new line, and some are whole instructions. */
const shortName = (field: FormField) =>
  nameOf(field)
    .replace(/(?<=^.{50}\S*)\s.*/s, ' …')
    .replace(/[\s.:]+$/, '');

const saidOf = (field: FormField, message: string) => `${shortName(field)}: ${failureText(message)}`;

/**
 * Filling the form of a document. What is typed or chosen in a field becomes part of the document
 * when the field is left; until then it counts as typed, and a save or a close takes it over.
 */
export class Filling {
  readonly fields;
  /** Why fields did not take what was typed, by their key. */
  readonly refusals = signal<ReadonlyMap<string, string>>(new Map());
  /** What cannot be seen of values, by the name of their field. */
  #shortcomings = signal<ReadonlyMap<string, Shortcoming>>(new Map());
  readonly runsScripts = signal(false);
  readonly controls = new Map<string, FieldControl>();
  /** The fields are on their pages. */
  hasBegun = false;
  /** By its key: Tab leads back there. */
  lastEntered?: string;
  /** Values that have yet to arrive in the document, by the names of their fields. */
  readonly underWay = signal<readonly { name: string }[]>([]);
  #lastNews?: string;
  #reminder?: string;

  constructor(private document: OpenDocument) {
    this.fields = fieldsOf(document);
  }

  /** Why nothing can be filled in here, if so. */
  get obstacle() {
    const listing = this.fields.listing.value;
    // Signatures that do not hold would not count for what they leave open.
    const isLeftOpen = () => listing?.isLeftOpen && checkOf(this.document).areSound.value;
    if (isSigned(this.document) && !isLeftOpen()) return text().isSigned;
    if (listing?.isXfa) return text().isXfa;
    return whyForbidden(this.document, 'fillForms');
  }

  /** Whether there is something to fill in. */
  get isOpen() {
    if (this.obstacle !== undefined) return false;
    return this.fields.all.value.some(({ field }) => holdsValue(field) && !field.readOnly);
  }

  /** What is typed or chosen and not part of the document yet. */
  typed(key: string): FieldPatch | undefined {
    const words = this.document.typed.of(typedName(key));
    return words === undefined ? undefined : JSON.parse(words);
  }

  isUnderWay({ field }: PlacedField) {
    return this.underWay.peek().some(({ name }) => name === field.fieldName);
  }

  type(key: string, patch: FieldPatch) {
    const words = JSON.stringify(patch);
    this.document.typed.set(typedName(key), words, () => this.#takeOver(key, words, patch));
  }

  /** The field shows again what the document holds. */
  giveUp(key: string) {
    this.document.typed.forget(typedName(key));
    this.#refuse(key);
  }

  leave(key: string) {
    return this.document.typed.takeOver(typedName(key));
  }

  async #takeOver(key: string, words: string, patch: FieldPatch) {
    const { typed } = this.document;
    const refusal = await this.commit(key, patch);
    // By now there may be other words, which come next.
    if (refusal === undefined || typed.of(typedName(key)) !== words) return refusal === undefined;
    this.type(key, patch);
    if (this.refusals.peek().get(key) === refusal) this.#remind();
    // The keyboard stays where people are by now: what they type next is meant for there.
    this.#refuse(key, refusal);
    return false;
  }

  /** The document is saved or printed, and the fields may be far away by now. */
  #remind() {
    const refusals = this.refusals.peek();
    const refused = this.fields.all.peek().filter(({ key }) => refusals.has(key));
    if (refused.length === 0) return;
    const { field, key } = refused[0]!;
    this.#reminder =
      refused.length > 1 ? text().areRefused(refused.length, shortName(field)) : saidOf(field, refusals.get(key)!);
    this.#tell(this.#reminder);
  }

  /** One thing at a time: the fields themselves go on showing the others. */
  #tell(message: string) {
    if (this.#lastNews !== undefined) withdrawNews(this.#lastNews);
    warn((this.#lastNews = message));
  }

  /** Answers why the value was not taken, if so. */
  async commit(key: string, patch: FieldPatch): Promise<string | undefined> {
    const placed = this.fields.find(key);
    if (!placed) return text().fieldIsGone;
    const value = { name: placed.field.fieldName };
    this.underWay.value = [...this.underWay.peek(), value];
    try {
      const answer = await this.#change(async () => {
        const field = await this.fields.now(placed);
        if (!field) throw new Error(text().fieldIsGone);
        const { page, annotIndex } = field;
        return commands.commitField(this.document.id, { page, annotIndex, patch });
      });
      if (answer.validationError) return answer.validationError.message;
      // From now on the field shows what the document has made of it.
      const { typed } = this.document;
      if (typed.of(typedName(key)) === JSON.stringify(patch)) typed.forget(typedName(key));
      this.#refuse(key);
      withdrawFailure(this, this.document);
    } catch (failure) {
      notifyFailure(failure, this, this.document);
      return failureText(failure);
    } finally {
      this.underWay.value = this.underWay.peek().filter((one) => one !== value);
    }
    return undefined;
  }

  async runScripts() {
    await this.#change(() => commands.setFormScriptsEnabled(this.document.id, { enabled: true }));
    this.runsScripts.value = true;
  }

  /** All fields, or those that a button of the form is for. */
  reset(button?: PlacedField) {
    this.refusals.value = new Map();
    return this.document.change(
      async () => {
        const field = button && (await this.fields.now(button));
        if (button && !field) throw new Error(text().fieldIsGone);
        const place = { page: field?.page, annotIndex: field?.annotIndex };
        return commands.resetFormFields(this.document.id, place);
      },
      (pages, { affectedPages }) => this.#redrawn(pages, affectedPages),
    );
  }

  async #change(run: () => Promise<FormEdit>) {
    const command = async () => {
      const answer = await run();
      return { ...answer, isUnchanged: answer.affectedPages.length === 0 };
    };
    const answer = await this.document.change(command, (pages, { affectedPages }) =>
      this.#redrawn(pages, affectedPages),
    );
    this.fields.tell(answer.summary);
    this.#tellOfShortcomings(answer);
    this.#tellOfWrongTotals(answer.notCalculated);
    return answer;
  }

  shortcomingOf({ field }: PlacedField) {
    const known = this.#shortcomings.value.get(field.fieldName);
    return known?.value === field.value ? known?.message : undefined;
  }

  #tellOfShortcomings({ shortcomings, summary }: FormEdit) {
    if (shortcomings.length === 0) return;
    const all = new Map(this.#shortcomings.peek());
    for (const { fieldName, message } of shortcomings) {
      const field = summary.fields.find((one) => one.fieldName === fieldName);
      if (!field) continue;
      all.set(fieldName, { message, value: field.value });
      this.#tell(saidOf(field, message));
    }
    this.#shortcomings.value = all;
  }

  #tellOfWrongTotals(names: readonly string[]) {
    const { fields, document } = this;
    if (names.length === 0) withdrawFailure(fields, document);
    else notifyFailure(new Error(text().notCalculated(names.join(', '))), fields, document);
  }

  #redrawn(pages: readonly Page[], affected: readonly number[]) {
    return pages.map((page, index) => {
      if (!affected.includes(index)) return page;
      const changed = changedPage(page);
      keepPlace(this.document, page, changed);
      return changed;
    });
  }

  /** From a field: the keyboard goes on in the one whose value comes back, or else stays where it is. */
  async goBack(key: string, step: 'undo' | 'redo') {
    // What was just chosen there is the last step.
    await this.leave(key);
    const { activeElement } = window.document;
    const before = new Map(this.fields.all.peek().map(({ key, field }) => [key, valueOf(field)]));
    const version = this.document.contentVersion;
    await this.document[step]();
    if (this.document.contentVersion === version) return;
    const after = await this.fields.next();
    const isChanged = (one: PlacedField) =>
      this.takesFocus(one) && !one.field.calculated && before.get(one.key) !== valueOf(one.field);
    const changed = after.find(isChanged);
    // Who types on by now means this one.
    const isWaiting = window.document.activeElement === activeElement && !this.typed(key);
    if (changed && isWaiting) this.enter(changed);
    else if (!activeElement?.isConnected) currentViewer.peek()?.focus();
  }

  /** Leads to a field, wherever it is. */
  enter({ key, page, rect }: PlacedField) {
    const index = this.document.pages.peek().findIndex(({ id }) => id === page.id);
    currentViewer.peek()?.reveal(index, rect);
    this.controls.get(key)?.focus();
  }

  /**
   * The one that was left last comes first, and counts if it is in sight. Before there is one, the form
   * begins with its first field, wherever that is.
   */
  get tabStops(): readonly TabStop[] | undefined {
    if (!this.fields.areKnown.value) return undefined;
    const isFixed = this.obstacle !== undefined;
    const all = this.fields.all.value.filter(
      (one) => this.takesFocus(one) && (!isFixed || one.field.kind === 'signature'),
    );
    const last = all.filter(({ key }) => key === this.lastEntered);
    return [...last, ...all].map((one) => {
      const enter = () => {
        const entry = this.#entryOf(one);
        this.enter(entry.page.id === one.page.id ? entry : one);
      };
      const begin = last.length > 0 || isFixed ? undefined : () => this.enter(this.#entryOf(all[0]!));
      return { ...one, enter, begin };
    });
  }

  /** The one that Tab leads to; none behind the last one. */
  next(key: string, step: 1 | -1): PlacedField | undefined {
    const all = this.fields.all.peek();
    const start = all.findIndex((placed) => placed.key === key);
    const from = all[start]?.field;
    for (let at = start + step; from && all[at]; at += step) {
      const { field } = all[at]!;
      if (!this.takesFocus(all[at]!)) continue;
      // A group counts as one, wherever its buttons are: others would lead back to it for ever.
      if (from.kind === 'radioButton' && field.fieldName === from.fieldName) continue;
      if (this.#entryOf(all[at]!) === all[at]) return all[at];
    }
    return undefined;
  }

  takesFocus(placed: PlacedField) {
    const { field } = placed;
    if (field.kind === 'pushButton') return field.resetButton;
    if (field.kind === 'signature') return field.value === null && !isSignatureThere(this.document, placed);
    return field.kind !== 'unknown' && !field.readOnly;
  }

  radiosLike({ field }: PlacedField) {
    return this.fields.all
      .peek()
      .filter((one) => one.field.kind === 'radioButton' && one.field.fieldName === field.fieldName);
  }

  /** Of the group of a radio button, the one that Tab leads to. */
  #entryOf(placed: PlacedField) {
    if (placed.field.kind !== 'radioButton') return placed;
    const group = this.radiosLike(placed);
    return group.find(({ field }) => field.checked) ?? group[0] ?? placed;
  }

  #refuse(key: string, reason?: string) {
    if (reason === this.refusals.peek().get(key)) return;
    const refusals = new Map(this.refusals.peek());
    if (reason === undefined) refusals.delete(key);
    else refusals.set(key, reason);
    this.refusals.value = refusals;
    if (refusals.size === 0 && this.#reminder) withdrawNews(this.#reminder);
  }
}

export const fillingOf = ofDocument((document) => new Filling(document));

/** For a click that a tool has no use for: it ends, and the field there is filled. False where none is. */
export function fillAt(document: OpenDocument, { page, x, y }: PagePoint) {
  const filling = fillingOf(document);
  const clicked = filling.fields.onPage(page).find(({ rect }) => holdsPoint(rect, x, y));
  if (!clicked || filling.obstacle || !filling.takesFocus(clicked)) return false;
  startPageTool(pointer);
  filling.enter(clicked);
  // What is to be ticked, chosen or pressed there heeds clicks only.
  filling.controls.get(clicked.key)?.click();
  return true;
}
