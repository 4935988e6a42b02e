import { effect, untracked } from '@preact/signals';
import { combinationOf } from '../actions/keys';
import type { Rect } from '../bridge/boxes';
import { checkOf } from '../signatures/checking';
import { isSigned } from '../signatures/signed';
import { signAt } from '../signatures/asked-place';
import type { PageLayer, PageView } from '../viewer/layers';
import type { Viewer } from '../viewer/viewer';
import { refuse } from '../widgets/notices';
import { ButtonControl } from './button-field';
import { ChoiceControl } from './choice-field';
import type { FieldBox } from './field-box';
import type { PlacedField } from './fields';
import { type FieldControl, type Filling, fillingOf } from './filling';
import { ListControl } from './list-field';
import { askToReset } from './reset';
import { TextControl } from './text-field';
import { text } from './texts';
import { TickControl } from './tick-field';
import './forms.css';

interface Control extends FieldControl {
  readonly box: FieldBox;
  follow(placed: PlacedField): void;
}

/** None for what people do not fill in. */
function newControl(view: PageView, filling: Filling, placed: PlacedField): Control | undefined {
  const { document } = view;
  switch (placed.field.kind) {
    case 'text':
      return new TextControl(view, filling, placed);
    case 'checkbox':
    case 'radioButton':
      return new TickControl(view, filling, placed);
    case 'comboBox':
      return new ChoiceControl(view, filling, placed);
    case 'listBox':
      return new ListControl(view, filling, placed);
    case 'pushButton': {
      if (filling.obstacle) return undefined;
      const press = ({ field }: PlacedField) =>
        field.resetButton ? askToReset(document) : refuse(text().buttonHasNoUse);
      return new ButtonControl(view, filling, placed, (name) => name, press);
    }
    case 'signature': {
      const sign = ({ page, rect }: PlacedField) => signAt(document, { page, rect });
      return new ButtonControl(view, filling, placed, (name) => text().signIn(name), sign);
    }
    case 'unknown':
      return undefined;
  }
}

/**
 * Signatures stand in a layer of their own. One that was asked for at this place has a field of its
 * own as well, and nobody needs to sign under it.
 */
function isSignature({ document, index }: PageView, { field, rect }: PlacedField) {
  if (field.kind !== 'signature' || !isSigned(document)) return false;
  const isThere = (box: Rect) =>
    (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(box[side] - rect[side]) < 0.005);
  return checkOf(document).boxes.value.some(
    (box) => box.fieldName === field.fieldName || (box.page === index.value && isThere(box.rect)),
  );
}

const entered = new WeakSet<Viewer>();

/** From the pages, Tab leads to the first field in sight; pages before that are near as well. */
function leadInto(viewer: Viewer, filling: Filling) {
  if (entered.has(viewer)) return;
  entered.add(viewer);
  const { scroller } = viewer;
  scroller.addEventListener('keydown', (event) => {
    if (event.target !== scroller || combinationOf(event) !== 'tab') return;
    const { top, bottom } = scroller.getBoundingClientRect();
    const isInSight = ({ page, rect }: PlacedField) => {
      const place = viewer.screenRect(page, rect);
      return place && place.top >= top && place.bottom <= bottom;
    };
    const first = filling.fields.all.peek().find((one) => filling.takesFocus(one) && isInSight(one));
    if (!first || filling.obstacle) return;
    event.preventDefault();
    filling.enter(first);
  });
}

/** What a control cannot follow: then there has to be another one. */
const natureOf = ({ field }: PlacedField) =>
  [field.kind, field.multiline, field.password, field.multiSelect].join();

/** The form fields on their pages. They need no tool. */
export const fieldLayer: PageLayer = {
  kind: 'fields',
  show(view) {
    const { element, document, page } = view;
    const filling = fillingOf(document);
    leadInto(view.viewer, filling);
    const shown = new Map<string, { control: Control; nature: string }>();

    const remove = (key: string) => {
      const { control } = shown.get(key)!;
      control.box.close();
      shown.delete(key);
      if (filling.controls.get(key) === control) filling.controls.delete(key);
    };

    const follow = (placed: readonly PlacedField[]) => {
      const keys = new Set(placed.map(({ key }) => key));
      for (const key of [...shown.keys()]) if (!keys.has(key)) remove(key);
      let before: Element | null = null;
      for (const one of placed) {
        const nature = natureOf(one);
        if (shown.has(one.key) && shown.get(one.key)!.nature !== nature) remove(one.key);
        let control = shown.get(one.key)?.control;
        if (!control) {
          control = newControl(view, filling, one);
          if (!control) continue;
          shown.set(one.key, { control, nature });
          filling.controls.set(one.key, control);
        }
        control.follow(one);
        // Moving it would take the focus from it.
        const next: Element | null = before ? before.nextElementSibling : element.firstElementChild;
        if (next !== control.box.element) element.insertBefore(control.box.element, next);
        before = control.box.element;
      }
    };

    const stopFollowing = effect(() => {
      const placed = filling.fields.onPage(page.value).filter((one) => !isSignature(view, one));
      void filling.obstacle;
      untracked(() => follow(placed));
    });
    const stopRefusing = effect(() => {
      void filling.fields.onPage(page.value);
      for (const [key, { control }] of shown) control.box.showRefusal(filling.refusals.value.get(key));
    });

    element.addEventListener('keydown', (event) => {
      // With Shift, the web view has no name for the Tab key.
      if (event.code !== 'Tab' || event.ctrlKey || event.altKey || event.defaultPrevented) return;
      const from = [...shown].find(([, { control }]) => control.box.element.contains(event.target as Node));
      const next = from && filling.next(from[0], event.shiftKey ? -1 : 1);
      if (!next) return;
      event.preventDefault();
      filling.enter(next);
    });

    return () => {
      stopFollowing();
      stopRefusing();
      for (const key of [...shown.keys()]) remove(key);
    };
  },
};
