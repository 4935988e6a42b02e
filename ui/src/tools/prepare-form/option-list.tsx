import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { FieldOption } from '../../bridge/forms';
import { language } from '../../language/language';
import { Button } from '../../widgets/button';
import { CheckField, bind } from '../../widgets/field';
import { followPointer } from '../../widgets/follow-pointer';
import { Icon } from '../../widgets/icon';
import { type PropertyProps, typedName } from './chosen-fields';
import { text } from './texts';

/** What people can choose from, in the order in which it is offered. */
export function OptionList({ tool, fields }: PropertyProps) {
  const { typed } = tool.document;
  const name = typedName(fields, 'options');
  const words = typed.of(name);
  const stored = fields[0]!.field.options ?? [];
  const options: readonly FieldOption[] = words === undefined ? stored : JSON.parse(words);
  const list = useRef<HTMLOListElement>(null);
  const hasOwnValues = useSignal(stored.some((option) => option.export !== option.label));

  const commit = (changed: string) => {
    const sound = (JSON.parse(changed) as FieldOption[]).filter(({ label }) => label.trim() !== '');
    return tool.update(fields, { options: sound });
  };
  const type = (changed: readonly FieldOption[]) => typed.set(name, JSON.stringify(changed), commit);
  const leave = () => void typed.takeOver(name);
  const wanted = useRef<number | undefined>(undefined);
  /** Once the row is there. */
  const focus = (index: number) => (wanted.current = index);
  useLayoutEffect(() => {
    if (wanted.current === undefined) return;
    list.current!.children[wanted.current]?.querySelector('input')?.focus();
    wanted.current = undefined;
  });

  function change(index: number, changed: Partial<FieldOption>) {
    const former = options[index]!;
    const follows = former.export === former.label && changed.label !== undefined;
    type(options.with(index, { ...former, ...(follows && { export: changed.label }), ...changed }));
  }
  function add(index: number) {
    focus(index);
    type(options.toSpliced(index, 0, { label: '', export: '' }));
  }
  function move(from: number, to: number) {
    if (to < 0 || to >= options.length) return;
    focus(to);
    type(options.toSpliced(from, 1).toSpliced(to, 0, options[from]!));
  }
  function drag(from: number) {
    const rows = list.current!.children;
    let at = from;
    let order = options;
    followPointer(
      ({ clientY }) => {
        const isBelow = (row: Element) => row.getBoundingClientRect().bottom < clientY;
        const to = Math.min([...rows].filter(isBelow).length, order.length - 1);
        if (to === at) return;
        order = order.toSpliced(at, 1).toSpliced(to, 0, order[at]!);
        at = to;
        type(order);
      },
      (isReleased) => {
        if (!isReleased) type(options);
        leave();
      },
    );
  }
  function pressed(event: KeyboardEvent, index: number) {
    const step = event.altKey ? { ArrowUp: -1, ArrowDown: 1 }[event.key] : undefined;
    if (event.key === 'Enter') add(index + 1);
    else if (step) move(index, index + step);
    else return;
    event.preventDefault();
  }

  return (
    <div
      class="field offered-options"
      role="group"
      aria-label={text().options}
      onFocusOut={({ relatedTarget, currentTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) leave();
      }}
    >
      <span class="field-label">{text().options}</span>
      <ol ref={list}>
        {options.map((option, index) => (
          <li key={index} onKeyDown={(event) => pressed(event, index)}>
            <span
              class="option-grip"
              onPointerDown={(event) => {
                event.preventDefault();
                drag(index);
              }}
            >
              <Icon name="more" />
            </span>
            <input
              value={option.label}
              aria-label={text().option(index + 1)}
              data-testid="option-label"
              onInput={({ currentTarget }) => change(index, { label: currentTarget.value })}
            />
            {hasOwnValues.value && (
              <input
                value={option.export}
                aria-label={text().optionValue(index + 1)}
                onInput={({ currentTarget }) => change(index, { export: currentTarget.value })}
              />
            )}
            <Button
              icon="close"
              title={text().removeOption}
              onClick={() => {
                type(options.toSpliced(index, 1));
                leave();
              }}
            />
          </li>
        ))}
      </ol>
      <div class="panel-buttons">
        <Button kind="outlined" icon="add" testId="option-add" onClick={() => add(options.length)}>
          {text().addOption}
        </Button>
        {options.length > 1 && (
          <Button
            onClick={() => {
              const { compare } = new Intl.Collator(language.value);
              type(options.toSorted((a, b) => compare(a.label, b.label)));
              leave();
            }}
          >
            {text().sortOptions}
          </Button>
        )}
      </div>
      {options.length > 1 && <span class="field-hint">{text().optionKeys}</span>}
      <CheckField label={text().ownValues} {...bind(hasOwnValues)} />
    </div>
  );
}
