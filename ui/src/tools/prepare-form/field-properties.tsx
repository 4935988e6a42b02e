import type {
  ColouredPart,
  FieldColour,
  FieldFlag,
  FieldProperties as Properties,
  FieldWords,
  FormField,
} from '../../bridge/forms';
import type { PlacedField } from '../../forms/fields';
import { ColourInput } from '../../widgets/colour-field';
import { DocumentTextField } from '../../widgets/document-field';
import { CheckField, ChoiceField } from '../../widgets/field';
import { NumberField } from '../../widgets/number-field';
import { type PropertyProps, common, idOf, typedName } from './chosen-fields';
import type { FormTool } from './form-tool';
import { kinds } from './kinds';
import { OptionList } from './option-list';
import { text } from './texts';

const has = (fields: readonly PlacedField[], property: keyof Properties) =>
  fields.every(({ field: { kind } }) => kind !== 'unknown' && kinds[kind].has.includes(property));

const flags = ['readOnly', 'multiline', 'password', 'comb', 'editableCombo', 'multiSelect'] as const;

/** Those that fit every selected field. */
export function FieldProperties({ tool, fields }: PropertyProps) {
  const { field } = fields[0]!;
  const isAlone = fields.length === 1;
  const props = { tool, fields };
  const words = (property: FieldWords, get: (field: FormField) => string | null, hint?: string) => (
    <WordsProperty {...props} property={property} value={common(fields, get) ?? ''} hint={hint} />
  );
  const nameHint = isAlone && sharesName(tool, field) ? text().sharedName : undefined;
  const canHaveCells = fields.every(({ field }) => hasCells(field));
  return (
    <div
      ref={(element) => void (tool.properties = element)}
      key={idOf(fields)}
      class="field-properties in-column"
    >
      <h3>{isAlone ? text().kinds[field.kind] : text().selected(fields.length)}</h3>
      {isAlone && words('name', (one) => one.fieldName, nameHint)}
      {has(fields, 'caption') && words('caption', (one) => one.caption)}
      {isAlone && has(fields, 'export') && words('export', (one) => one.onState)}
      {has(fields, 'options') && <OptionList {...props} />}
      {hasStartValue(fields) && <StartValue {...props} />}
      {words('tooltip', (one) => one.tooltip, text().tooltipHint)}
      <div class="field-checks in-column">
        {isAlone && has(fields, 'checkedByDefault') && (
          <CheckField
            label={text().checkedByDefault}
            value={field.defaultValue !== null && field.defaultValue === field.onState}
            onChange={(checkedByDefault) => void tool.update(fields, { checkedByDefault })}
          />
        )}
        {fields.every((one) => one.field.kind !== 'pushButton') && <Flag {...props} flag="required" />}
        {flags.filter((flag) => has(fields, flag)).map((flag) => (
          <Flag key={flag} {...props} flag={flag} disabled={flag === 'comb' && !canHaveCells} />
        ))}
      </div>
      {has(fields, 'maxLen') && <NumberProperty {...props} property="maxLen" max={9999} />}
      <div class="fields-in-row">
        {has(fields, 'fontSizePt') && (
          <NumberProperty {...props} property="fontSizePt" max={144} digits={1} />
        )}
        {has(fields, 'alignment') && (
          <ChoiceField
            label={text().alignment}
            choices={text().alignments.map((label, at) => ({ value: String(at), label }))}
            value={String(common(fields, (one) => one.alignment))}
            onChange={(alignment) => void tool.update(fields, { alignment: Number(alignment) })}
          />
        )}
      </div>
      <Colours {...props} />
    </div>
  );
}

/** Letters stand in cells when it is known how many there can be. */
const hasCells = ({ maxLen, multiline, password }: FormField) => maxLen && !multiline && !password;

function sharesName(tool: FormTool, field: FormField) {
  const isOther = (other: FormField) => other !== field && other.fieldName === field.fieldName;
  return field.kind !== 'radioButton' && tool.all.value.some((placed) => isOther(placed.field));
}

function WordsProperty({ tool, fields, property, value, hint }: PropertyProps & {
  property: FieldWords;
  value: string;
  hint?: string;
}) {
  return (
    <DocumentTextField
      document={tool.document}
      name={typedName(fields, property)}
      label={text()[property]}
      hint={hint}
      value={value}
      testId={`field-${property}`}
      onCommit={(typed) => tool.update(fields, { [property]: typed })}
    />
  );
}

/** Counts when it is left, or Enter is pressed: every digit would be a step to undo. */
function NumberProperty({ tool, fields, property, ...limits }: PropertyProps & {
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

/** Lists start with one of their options, so that they and text fields have none in common. */
const hasStartValue = (fields: readonly PlacedField[]) =>
  has(fields, 'defaultValue') &&
  (has(fields, 'options') || fields.every(({ field }) => field.kind === 'text'));

/** What a reset brings back. */
function StartValue({ tool, fields }: PropertyProps) {
  const { field } = fields[0]!;
  const value = common(fields, (one) => one.defaultValue) ?? '';
  const isChosen = has(fields, 'options') && !fields.every((one) => one.field.editableCombo);
  if (!isChosen) {
    return <WordsProperty tool={tool} fields={fields} property="defaultValue" value={value} />;
  }
  const options = field.options ?? [];
  const choices = options.map((option) => ({ value: option.export, label: option.label }));
  return (
    <ChoiceField
      label={text().defaultValue}
      choices={[{ value: '', label: text().noValue }, ...choices]}
      value={value}
      testId="field-defaultValue"
      onChange={(defaultValue) => void tool.update(fields, { defaultValue })}
    />
  );
}

function Flag({ tool, fields, flag, disabled }: PropertyProps & {
  flag: FieldFlag;
  disabled?: boolean;
}) {
  return (
    <CheckField
      label={text()[flag]}
      value={fields.every(({ field }) => field[flag])}
      disabled={disabled}
      onChange={(checked) => void tool.update(fields, { [flag]: checked })}
    />
  );
}

const black: FieldColour = [0, 0, 0];
const white: FieldColour = [1, 1, 1];

function Colours(props: PropertyProps) {
  const { field } = props.fields[0]!;
  return (
    <div class="field-colours">
      {has(props.fields, 'textColor') && (
        <div>
          <span>{text().textColor}</span>
          <Colour {...props} property="textColor" value={field.textColor ?? black} />
        </div>
      )}
      <ColourOrNone {...props} property="borderColor" first={black} />
      <ColourOrNone {...props} property="fillColor" first={white} />
    </div>
  );
}

function ColourOrNone({ tool, fields, property, first }: PropertyProps & {
  property: 'borderColor' | 'fillColor';
  first: FieldColour;
}) {
  if (!has(fields, property)) return null;
  const value = fields[0]!.field[property];
  return (
    <div>
      <CheckField
        label={text()[property]}
        value={value !== null}
        onChange={(checked) => void tool.update(fields, { [property]: checked ? first : [] })}
      />
      {value && <Colour tool={tool} fields={fields} property={property} value={value} />}
    </div>
  );
}

function Colour({ tool, fields, property, value }: PropertyProps & {
  property: ColouredPart;
  value: FieldColour;
}) {
  const [r, g, b] = value.map((part) => Math.round(part * 255)) as [number, number, number];
  return (
    <ColourInput
      label={text()[property]}
      value={{ r, g, b }}
      testId={`field-${property}`}
      onChange={(colour) => {
        const parts = [colour.r, colour.g, colour.b].map((part) => part / 255);
        void tool.update(fields, { [property]: parts });
      }}
    />
  );
}
