import { pagePlaces } from '../../bridge/boxes';
import * as commands from '../../bridge/forms';
import type { FieldProperties, FormChanged, FormField, NewFieldOptions, TabOrder } from '../../bridge/forms';
import { changeTogether } from '../../documents/change-together';
import { type OpenDocument, type Page, changedAt } from '../../documents/open-document';
import { type PlacedField, fieldKey, fieldsOf } from '../../forms/fields';
import { type Rect, framedRect } from '../../viewer/places';
import type { NewKind } from './kinds';
import { letterSizeFor } from './letter-size';
import { text } from './texts';

function arrangePages(pages: readonly Page[], answers: readonly FormChanged[]) {
  return changedAt(pages, answers.flatMap(({ affectedPages }) => affectedPages));
}

const hasOneLine = (kind: NewKind) => kind === 'text' || kind === 'comboBox';

type Command = (field: FormField) => Promise<FormChanged>;

const commandsFor = (placed: readonly PlacedField[], command: Command) =>
  placed.map((one) => [one, command] as const);

/** Changes of the fields themselves, each one step of the history. They end when `all` tells of it. */
export class FieldEdits {
  readonly fields;
  /** By their former keys. What was begun under the old name still means the same field. */
  #renamed = new Map<string, PlacedField>();

  constructor(private document: OpenDocument) {
    this.fields = fieldsOf(document);
  }

  /** Answers the new field. */
  async create(page: Page, seen: Rect, kind: NewKind, options: NewFieldOptions) {
    const run = async () => {
      const rect = await this.#framed(page, seen);
      const number = this.document.indexOf(page);
      return commands.createFormField(this.document.id, { page: number, rect, kind, opts: options });
    };
    const size = hasOneLine(kind) ? letterSizeFor({ page, rect: seen }, this.fields.all.peek()) : 0;
    const setSize = async () => {
      const number = this.document.indexOf(page);
      const { fields } = await commands.listFormFields(this.document.id);
      const annotIndex = Math.max(...fields.filter((one) => one.page === number).map((one) => one.annotIndex));
      return commands.updateFormField(this.document.id, { page: number, annotIndex, props: { fontSizePt: size } });
    };
    const steps = size > 0 ? [run, setSize] : [run];
    await this.#changed(changeTogether(this.document, steps, arrangePages));
    return this.#lastOn(page, 1);
  }

  /** All of them or none. */
  move(moved: readonly (readonly [PlacedField, Rect])[]) {
    const run = async () => {
      const fields = await this.#now(moved.map(([placed]) => placed));
      const moves = moved.map(async ([{ page }, seen], at) => {
        const { page: number, annotIndex } = fields[at]!;
        return { page: number, annotIndex, rect: await this.#framed(page, seen) };
      });
      return commands.batchMoveFormFields(this.document.id, { moves: await Promise.all(moves) });
    };
    return this.#changed(changeTogether(this.document, [run], arrangePages));
  }

  /** Fields that nobody has filled in yet hold the value that they start with. */
  update(placed: readonly PlacedField[], properties: FieldProperties) {
    const { defaultValue: value } = properties;
    const update: Command = async (field) => {
      const { page, annotIndex } = field;
      const answer = await commands.updateFormField(this.document.id, { page, annotIndex, props: properties });
      if (properties.name !== undefined) await this.#noteName(placed[0]!, field);
      return answer;
    };
    if (value === undefined) return this.#each(placed, update);
    const fill: Command = ({ page, annotIndex }) =>
      commands.commitField(this.document.id, { page, annotIndex, patch: { kind: 'text', value } });
    const unfilled = placed.filter(({ field }) => !field.value || field.value === field.defaultValue);
    return this.#all([...commandsFor(placed, update), ...commandsFor(unfilled, fill)]);
  }

  async #noteName(placed: PlacedField, { page, annotIndex }: FormField) {
    const { fields } = await commands.listFormFields(this.document.id);
    const field = fields.find((one) => one.page === page && one.annotIndex === annotIndex);
    if (!field) return;
    const isAlike = (one: FormField) => one.page === page && one.fieldName === field.fieldName;
    const among = fields.filter(isAlike).indexOf(field);
    const key = fieldKey(placed.page, field.fieldName, among);
    if (key !== placed.key) this.#renamed.set(placed.key, { ...placed, key, among, field });
  }

  /** The field as it is called now, if it had this key before. */
  renamed(key: string): PlacedField | undefined {
    return this.#renamed.get(key);
  }

  delete(placed: readonly PlacedField[]) {
    // From the last of a page, as that leaves the numbers of the others.
    const inOrder = placed.toSorted((a, b) => b.field.annotIndex - a.field.annotIndex);
    return this.#each(inOrder, ({ page, annotIndex }) =>
      commands.deleteFormField(this.document.id, { page, annotIndex }),
    );
  }

  /** Answers the copies. */
  async duplicate(placed: readonly PlacedField[]) {
    await this.#each(placed, ({ page, annotIndex }) =>
      commands.duplicateFormField(this.document.id, { page, annotIndex }),
    );
    const pages = new Set(placed.map(({ page }) => page));
    return [...pages].flatMap((page) =>
      this.#lastOn(page, placed.filter((one) => one.page === page).length),
    );
  }

  setOrder(page: Page, order: 'rows' | 'columns' | readonly PlacedField[]) {
    const run = async () => {
      const mode: TabOrder =
        typeof order === 'string'
          ? { mode: order }
          : { mode: 'manual', widgetOrder: (await this.#now(order)).map((one) => one.annotIndex) };
      return commands.setFormTabOrder(this.document.id, { page: this.document.indexOf(page), mode });
    };
    return this.#changed(changeTogether(this.document, [run], arrangePages));
  }

  #each(placed: readonly PlacedField[], command: Command) {
    return this.#all(commandsFor(placed, command));
  }

  #all(aimed: readonly (readonly [PlacedField, Command])[]) {
    // Asked for once, as the answer tells the content from before all of them.
    let fields: Promise<FormField[]> | undefined;
    const steps = aimed.map(([, command], at) => async () => {
      fields ??= this.#now(aimed.map(([placed]) => placed));
      return command((await fields)[at]!);
    });
    return this.#changed(changeTogether(this.document, steps, arrangePages));
  }

  /** As the commands know them when it is their turn. */
  #now(placed: readonly PlacedField[]) {
    return Promise.all(
      placed.map(async (one) => {
        const renamed = this.#renamed.get(one.key);
        const field = (await this.fields.now(one)) ?? (renamed && (await this.fields.now(renamed)));
        if (!field) throw new Error(text().fieldIsGone);
        return field;
      }),
    );
  }

  async #framed(page: Page, seen: Rect) {
    const places = await pagePlaces(this.document.id);
    const place = places[this.document.indexOf(page)];
    if (!place) throw new Error(text().pageIsGone);
    return framedRect(place, 'media', seen);
  }

  /** New ones lie above all others. */
  #lastOn(page: Page, count: number) {
    return this.fields.all
      .peek()
      .filter((placed) => placed.page.id === page.id)
      .sort((a, b) => a.field.annotIndex - b.field.annotIndex)
      .slice(-count);
  }

  /** What is shown of the fields until then is from before the change. */
  async #changed(change: Promise<unknown>) {
    await change;
    await this.fields.next();
  }
}
