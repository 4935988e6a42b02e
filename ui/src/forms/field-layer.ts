import { effect, untracked } from '@preact/signals';
import { signAt } from '../signatures/asked-place';
import type { PageLayer, PageView } from '../viewer/layers';
import { refuse } from '../widgets/notices';
import { ButtonControl } from './button-field';
import { ChoiceControl } from './choice-field';
import type { FieldBox } from './field-box';
import type { PlacedField } from './fields';
import { type Filling, fillAt, fillingOf } from './filling';
import { leaveForm } from './leave-form';
import { ListControl } from './list-field';
import { askToReset } from './reset';
import { isSignatureThere } from './signature-field';
import { TextControl } from './text-field';
import { text } from './texts';
import { TickControl } from './tick-field';
import './forms.css';

/** None for what people do not fill in. */
function newControl(view: PageView, filling: Filling, placed: PlacedField): FieldBox | undefined {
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
      const press = (button: PlacedField) =>
        button.field.resetButton ? askToReset(document, button) : refuse(text().buttonHasNoUse);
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

/** What a control cannot follow: then there has to be another one. */
const natureOf = ({ field }: PlacedField) =>
  [field.kind, field.multiline, field.password, field.multiSelect].join();

/** The form fields on their pages. They need no tool. */
export const fieldLayer: PageLayer = {
  kind: 'fields',
  tabStops: (document) => fillingOf(document).tabStops,
  show(view) {
    const { element, document, page } = view;
    const filling = fillingOf(document);
    const shown = new Map<string, { control: FieldBox; nature: string }>();

    const remove = (key: string) => {
      const { control } = shown.get(key)!;
      control.close();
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
        if (next !== control.element) element.insertBefore(control.element, next);
        before = control.element;
      }
    };

    const stopFollowing = effect(() => {
      const placed = filling.fields.onPage(page.value).filter((one) => !isSignatureThere(document, one));
      void [filling.obstacle, filling.underWay.value];
      untracked(() => follow(placed));
      if (!filling.fields.areKnown.value || filling.hasBegun) return;
      filling.hasBegun = true;
      // Who has clicked before that goes on to type in the field that is seen there.
      queueMicrotask(() => {
        const { pressed, scroller } = view.viewer;
        if (pressed && scroller === window.document.activeElement) fillAt(document, pressed);
      });
    });
    const stopRefusing = effect(() => {
      void filling.fields.onPage(page.value);
      const refusals = filling.refusals.value;
      for (const [key, { control }] of shown)
        control.tell(refusals.get(key), filling.shortcomingOf(control.placed));
    });

    element.addEventListener('focusin', (event) => {
      const entered = [...shown].find(([, { control }]) => control.element.contains(event.target as Node));
      if (entered) filling.lastEntered = entered[0];
    });
    element.addEventListener('keydown', (event) => {
      // With Shift, the web view has no name for the Tab key.
      if (event.code !== 'Tab' || event.ctrlKey || event.altKey || event.defaultPrevented) return;
      const from = [...shown].find(([, { control }]) => control.element.contains(event.target as Node));
      if (!from) return;
      const next = filling.next(from[0], event.shiftKey ? -1 : 1);
      if (!next && event.shiftKey) return;
      event.preventDefault();
      if (next) filling.enter(next);
      else leaveForm();
    });

    return [stopFollowing, stopRefusing, () => [...shown.keys()].forEach(remove)];
  },
};
