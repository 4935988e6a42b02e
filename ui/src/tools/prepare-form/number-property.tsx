import { NumberField } from '../../widgets/number-field';
import { type PropertyProps, common, typedName } from './chosen-fields';
import { text } from './texts';

/** Counts when it is left, or Enter is pressed: every digit would be a step to undo. */
export function NumberProperty({ tool, fields, property, ...limits }: PropertyProps & {
  property: 'maxLen' | 'fontSizePt';
  max: number;
  digits?: number;
}) {
  const { typed } = tool.document;
  const name = typedName(fields, property);
  const shown = common(fields, (field) => field[property] ?? 0);
  const commit = (number: string) => tool.update(fields, { [property]: Number(number) });
  const leave = () => void typed.takeOver(name);
  return (
    <div onFocusOut={leave} onKeyDown={(event) => event.key === 'Enter' && leave()}>
      <NumberField
        {...limits}
        label={text()[property]}
        value={Number(typed.of(name) ?? shown ?? 0)}
        min={0}
        testId={`field-${property}`}
        onChange={(number) =>
          number === shown ? typed.forget(name) : typed.set(name, String(number), commit)
        }
      />
    </div>
  );
}
