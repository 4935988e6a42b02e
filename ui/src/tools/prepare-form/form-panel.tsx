import { useEffect, useMemo } from 'preact/hooks';
import type { OpenDocument } from '../../documents/open-document';
import { addPageLayer } from '../../viewer/layers';
import { Button } from '../../widgets/button';
import { ChoiceField, TextField } from '../../widgets/field';
import { attempt } from '../../widgets/notices';
import { closeToolPanel } from '../../workspace/places';
import { type ArrangementName, arrangements } from './arranging';
import { FieldProperties } from './field-properties';
import { formLayer } from './form-layer';
import { FormTool } from './form-tool';
import { allKinds, kinds } from './kinds';
import { text } from './texts';
import './prepare-form.css';

const closePanel = () => closeToolPanel('prepare-form');

export function FormPanel({ document }: { document: OpenDocument }) {
  const tool = useMemo(() => new FormTool(document), [document]);
  useEffect(() => addPageLayer(formLayer(tool)), [tool]);
  useEffect(() => tool.start(closePanel), [tool]);
  // Who turns to another document, or opens one, has not asked to prepare that.
  useEffect(() => closePanel, [document]);
  if (tool.edits.fields.listing.value?.isXfa) return <p>{text().isXfa}</p>;
  if (tool.ordering.isActive.value) return <OrderPart tool={tool} />;
  const used = tool.kind.value;
  const selected = tool.selected.value;
  return (
    <>
      <div class="tool-buttons" role="group" aria-label={text().tools}>
        {allKinds.map((kind) => (
          <Button
            key={kind}
            icon={kinds[kind].icon}
            title={text().kinds[kind]}
            pressed={used === kind}
            testId={`field-${kind}`}
            onClick={(event) => tool.pick(kind, event.detail)}
          />
        ))}
      </div>
      {used && <NewFieldPart tool={tool} />}
      {!used && selected.length === 0 && <BeginningPart tool={tool} />}
      {selected.length > 1 && <ArrangePart tool={tool} />}
      {selected.length > 0 && <FieldProperties tool={tool} fields={selected} />}
    </>
  );
}

/** What is drawn next. */
function NewFieldPart({ tool }: { tool: FormTool }) {
  const kind = tool.kind.value!;
  const isRadio = kind === 'radioButton';
  return (
    <>
      <h3>{text().kinds[kind]}</h3>
      <p class="quiet">{isRadio ? text().drawRadio : text().draw}</p>
      {isRadio && <GroupFields tool={tool} />}
      <Button kind="outlined" icon="add" testId="field-in-middle" onClick={() => tool.putInMiddle()}>
        {text().putInMiddle}
      </Button>
    </>
  );
}

function GroupFields({ tool }: { tool: FormTool }) {
  const radios = tool.all.value.filter(({ field }) => field.kind === 'radioButton');
  const names = [...new Set(radios.map(({ field }) => field.fieldName))];
  const group = tool.group.value;
  const isNew = !names.includes(group);
  return (
    <>
      {names.length > 0 && (
        <ChoiceField
          label={text().group}
          choices={[
            { value: '', label: text().newGroup },
            ...names.map((name) => ({ value: name, label: name })),
          ]}
          value={isNew ? '' : group}
          testId="radio-group"
          onChange={(name) => (tool.group.value = name)}
        />
      )}
      {isNew && (
        <TextField
          label={text().groupName}
          hint={text().groupHint}
          value={group}
          testId="radio-group-name"
          onChange={(name) => (tool.group.value = name)}
        />
      )}
    </>
  );
}

function BeginningPart({ tool }: { tool: FormTool }) {
  const hasFields = tool.all.value.length > 0;
  return (
    <>
      <p class="quiet">{hasFields ? text().select : text().none}</p>
      {hasFields && (
        <Button kind="outlined" icon="list" testId="tab-order" onClick={() => tool.ordering.begin()}>
          {text().order}
        </Button>
      )}
    </>
  );
}

function ArrangePart({ tool }: { tool: FormTool }) {
  const count = tool.selected.value.length;
  return (
    <div class="tool-buttons arrange-fields" role="group" aria-label={text().arrange}>
      {(Object.keys(arrangements) as ArrangementName[]).map((name) => (
        <Button
          key={name}
          icon={arrangements[name].icon}
          title={text().arrangements[name]}
          disabled={arrangements[name].isSpacing && count < 3}
          testId={`arrange-${name}`}
          onClick={() => void tool.arrange(arrangements[name])}
        />
      ))}
    </div>
  );
}

function OrderPart({ tool }: { tool: FormTool }) {
  const { pages, currentPage } = tool.document;
  const setBy = (way: 'rows' | 'columns') =>
    attempt(tool, () => tool.ordering.setBy(way, pages.peek()[currentPage.peek()]!));
  return (
    <>
      <h3>{text().orderTitle(currentPage.value + 1)}</h3>
      <p class="quiet">{text().orderHint}</p>
      <div class="panel-buttons">
        <Button kind="outlined" onClick={() => void setBy('rows')}>
          {text().rows}
        </Button>
        <Button kind="outlined" onClick={() => void setBy('columns')}>
          {text().columns}
        </Button>
      </div>
      <Button kind="primary" onClick={() => void attempt(tool, () => tool.ordering.finish())}>
        {text().done}
      </Button>
    </>
  );
}
