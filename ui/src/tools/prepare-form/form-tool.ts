import { computed, signal } from '@preact/signals';
import { isNear } from '../../bridge/boxes';
import type { FieldProperties } from '../../bridge/forms';
import type { OpenDocument, Page } from '../../documents/open-document';
import type { PlacedField } from '../../forms/fields';
import { type Handle, areaAt, areaBetween } from '../../viewer/area';
import { areaInMiddle } from '../../viewer/area-frame';
import { followOnPages } from '../../viewer/dragging';
import { type PageTool, clearSelection, select, startPageTool } from '../../viewer/page-tool';
import { type PagePoint, type Rect, holdsPoint, wholePage } from '../../viewer/places';
import { type Thing, ThingSelection } from '../../viewer/thing-selection';
import { currentViewer } from '../../viewer/viewer-view';
import { attempt } from '../../widgets/notices';
import type { Arrangement } from './arranging';
import { FieldEdits } from './field-edits';
import { type NewKind, kinds, nameOf } from './kinds';
import { TabOrdering } from './tab-ordering';

/** More of them would cover a box to tick, and nothing would be left to move it by. */
const corner: readonly Handle[] = [{ x: 1, y: 1 }];

/** In points; a smaller frame was no more than a click. */
const smallest = 6;

export interface NewField {
  page: Page;
  rect: Rect;
}

/** What the panel and the pages share while a form is prepared. */
export class FormTool {
  readonly edits;
  readonly selection;
  readonly ordering;
  /** The kind that the next press on a page draws. */
  readonly kind = signal<NewKind | undefined>(undefined);
  /** That new radio buttons join, or that the first of them begins. */
  readonly group = signal('');
  /** The kind stays in use after a field was drawn. */
  #isKept = false;
  readonly drawn = signal<NewField | undefined>(undefined);
  /** Where fields are shown until the document has them there. */
  #moved = signal<ReadonlyMap<string, Rect>>(new Map());
  readonly all = computed(() =>
    (this.edits.fields.listing.value?.isXfa ? [] : this.edits.fields.all.value).map((placed) => {
      const rect = this.#moved.value.get(placed.key);
      return rect ? { ...placed, rect } : placed;
    }),
  );
  readonly selected = computed(() => {
    const keys = this.selection.keys.value;
    if (keys.size === 0) return [];
    const selected = this.all.value.filter(({ key }) => keys.has(key));
    if (selected.length > 0) return selected;
    // It has just got another name; the panel is not to lose the cursor for that moment.
    const renamed = this.edits.renamed([...keys][0]!);
    return this.all.value.filter(({ key }) => key === renamed?.key);
  });
  #isDragging = false;

  constructor(readonly document: OpenDocument) {
    this.edits = new FieldEdits(document);
    this.ordering = new TabOrdering(this.edits);
    this.selection = new ThingSelection<string>({
      all: () => this.all.value,
      label: (key) => {
        const field = this.edits.fields.find(key)?.field;
        return field ? nameOf(field) : '';
      },
      handles: (key) => {
        const kind = this.edits.fields.find(key)?.field.kind;
        return kind === 'checkbox' || kind === 'radioButton' ? corner : undefined;
      },
      place: (things, isDone) => this.#place(things, isDone),
      open: () => this.properties?.querySelector('input')?.focus(),
      delete: (keys) => this.#delete(keys),
      duplicate: (keys) => this.#duplicate(keys),
    });
  }

  /** Where the panel shows what is selected; the name comes first. */
  properties?: HTMLElement | null;

  /** Answers how to end it. */
  start(ended: () => void) {
    const tool = this;
    return startPageTool({
      get cursor() {
        return tool.kind.value && 'var(--cursor-crosshair)';
      },
      hides: ['fields'],
      press: (point, event) => this.#press(point, event),
      selectAll: () => this.selection.selectAllOn(this.#currentPage),
      ended,
    } satisfies PageTool);
  }

  /**
   * Takes the kind up, or puts it down if it is in use. After a double click it stays in use until
   * Escape, however many fields are drawn.
   */
  pick(kind: NewKind, clicks: number) {
    const isInUse = this.kind.peek() === kind;
    clearSelection();
    this.#isKept = clicks === 2;
    if (isInUse && !this.#isKept) return;
    select(this.#picked);
    this.kind.value = kind;
  }

  #picked = { clear: () => (this.kind.value = undefined) };

  /** For those who use no pointer: arrows move it from there. */
  putInMiddle() {
    const viewer = currentViewer.peek()!;
    const middle = areaInMiddle(viewer, kinds[this.kind.peek()!].usual);
    if (!middle) return;
    viewer.focus();
    void this.#create(this.#below(middle));
  }

  /** Where none hides another of the same kind that was put there before. */
  #below({ page, rect }: NewField): NewField {
    const onPage = this.all.peek().filter((placed) => placed.page.id === page.id);
    const step = rect.height + 6 / page.height;
    let { y } = rect;
    const isTaken = () =>
      onPage.some((one) => Math.hypot(one.rect.x - rect.x, one.rect.y - y) < rect.height / 2);
    while (isTaken() && y + step + rect.height <= 1) y += step;
    return { page, rect: { ...rect, y } };
  }

  arrange({ arrange, isSpacing }: Arrangement) {
    const [first] = this.selection.keys.peek();
    // The first one that was selected gives the size.
    const isFirst = ({ key }: PlacedField) => Number(key === first);
    const all = this.selected.peek().toSorted((a, b) => isFirst(b) - isFirst(a));
    // Space between fields of several pages means nothing.
    const pages = [...new Set(all.map(({ page }) => page))];
    const groups = pages.map((page) => all.filter((one) => one.page === page));
    const things = (isSpacing ? groups : [all]).flatMap((group) => {
      const boxes = group.map(({ page, rect }) => scaled(rect, page.width, page.height));
      return arrange(boxes).map((box, at) => {
        const { key, page } = group[at]!;
        return { key, page, rect: areaAt({ page, x: box.x / page.width, y: box.y / page.height }, box) };
      });
    });
    this.#show(things);
    return this.#commitMoves();
  }

  /** Sets the same for all of them. */
  update(placed: readonly PlacedField[], properties: FieldProperties) {
    return attempt(this, async () => {
      await this.edits.update(placed, properties);
      // Another name is another field to those who know it by its name.
      if (properties.name !== undefined) this.#selectRenamed(placed[0]!);
    });
  }

  #selectRenamed({ key, page, field }: PlacedField) {
    if (!this.selection.keys.peek().has(key)) return;
    const all = this.edits.fields.all.peek();
    this.#select(
      all.filter((one) => one.page.id === page.id && one.field.annotIndex === field.annotIndex),
    );
  }

  get #currentPage() {
    const { pages, currentPage } = this.document;
    return pages.peek()[currentPage.peek()]!;
  }

  #find(keys: readonly string[]) {
    const wanted = new Set(keys);
    return this.edits.fields.all.peek().filter(({ key }) => wanted.has(key));
  }

  #delete(keys: readonly string[]) {
    const placed = this.#find(keys);
    clearSelection();
    return attempt(this, () => this.edits.delete(placed));
  }

  #duplicate(keys: readonly string[]) {
    return attempt(this, async () => this.#select(await this.edits.duplicate(this.#find(keys))));
  }

  #select(placed: readonly PlacedField[]) {
    this.selection.select(placed.map(({ key }) => key));
  }

  #press(point: PagePoint, event: PointerEvent) {
    // Otherwise the web view selects what lies around.
    event.preventDefault();
    const viewer = currentViewer.peek()!;
    viewer.focus();
    if (this.ordering.isActive.peek()) return;
    if (!this.kind.peek()) return this.selection.drawFrame(viewer, point, event);
    if (holdsPoint(wholePage, point.x, point.y)) this.#draw(point, event);
  }

  #draw(start: PagePoint, event: PointerEvent) {
    const { page } = start;
    const move = (point: PagePoint) => (this.drawn.value = { page, rect: areaBetween(start, point) });
    const end = (isReleased: boolean) => {
      const field = this.drawn.peek();
      this.drawn.value = undefined;
      if (!isReleased) return;
      const isDrawn =
        field &&
        field.rect.width * page.width >= smallest &&
        field.rect.height * page.height >= smallest;
      void this.#create(isDrawn ? field : { page, rect: areaAt(start, kinds[this.kind.peek()!].usual) });
    };
    followOnPages(currentViewer.peek()!, event, { move, end }, page);
  }

  #create(field: NewField) {
    const kind = this.kind.peek()!;
    this.drawn.value = field;
    return attempt(this, async () => {
      try {
        const isRadio = kind === 'radioButton';
        const radioGroup = isRadio ? this.group.peek().trim() || undefined : undefined;
        const created = await this.edits.create(field.page, field.rect, kind, { radioGroup });
        // One radio button alone is no choice: the next press adds another.
        if (isRadio) this.group.value = created[0]?.field.fieldName ?? '';
        else if (this.kind.peek() === kind && !this.#isKept) this.#select(created);
      } finally {
        if (this.drawn.peek() === field) this.drawn.value = undefined;
      }
    });
  }

  #show(things: readonly Thing<string>[]) {
    const moved = new Map(this.#moved.peek());
    for (const { key, rect } of things) moved.set(key, rect);
    this.#moved.value = moved;
  }

  #place(things: readonly Thing<string>[], isDone: boolean) {
    this.#show(things);
    const wasDragging = this.#isDragging;
    this.#isDragging = !isDone;
    if (!isDone) return;
    if (wasDragging) return void this.#commitMoves();
    // However long an arrow key is held down, it is one step.
    const commit = () => void this.#commitMoves();
    window.addEventListener('keyup', commit, { once: true, capture: true });
  }

  #commitMoves() {
    const moved = this.#moved.peek();
    const changed = this.#find([...moved.keys()]).flatMap((placed) => {
      const rect = moved.get(placed.key)!;
      return isNear(placed.rect, rect) ? [] : [[placed, rect] as const];
    });
    const forget = () => {
      const left = [...this.#moved.peek()].filter(([key, rect]) => moved.get(key) !== rect);
      this.#moved.value = new Map(left);
    };
    if (changed.length === 0) return forget();
    return attempt(this, () => this.edits.move(changed).finally(forget));
  }
}

function scaled({ x, y, width, height }: Rect, across: number, down: number): Rect {
  return { x: x * across, y: y * down, width: width * across, height: height * down };
}
