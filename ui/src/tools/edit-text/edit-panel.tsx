import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { FontFamily } from '../../bridge/text';
import type { OpenDocument } from '../../documents/open-document';
import { Button } from '../../widgets/button';
import { ColourField } from '../../widgets/colour-field';
import { Failure } from '../../widgets/failure';
import { ChoiceField, TextField } from '../../widgets/field';
import { closeToolPanel } from '../../workspace/places';
import { takeOffer } from '../recognize-text/offer';
import { useIsScan } from '../recognize-text/page-classes';
import { text as recognitionText } from '../recognize-text/texts';
import { endEditing, giveUpEditing, openEditor, startEditing } from './edit-tool';
import type { ParagraphEditor } from './paragraph-editor';
import { text } from './texts';
import './edit-text.css';

const closePanel = () => closeToolPanel('edit-text');

export function EditPanel({ document }: { document: OpenDocument }) {
  useEffect(() => startEditing(document, closePanel), [document]);
  const editor = openEditor.value;
  if (!editor) return <Explanation document={document} />;
  return (
    <>
      <Looks editor={editor} />
      <div class="panel-buttons ends">
        <Button kind="outlined" onClick={giveUpEditing}>
          {text().cancel}
        </Button>
        <Button kind="primary" testId="edit-done" title="Ctrl+Enter" onClick={() => void endEditing()}>
          {text().done}
        </Button>
      </div>
      {/* Below the buttons: it comes while people type, and must not push them away from the pointer. */}
      <Failure reason={editor.refusal.value} />
      {editor.missing.value && (
        <p class="quiet" role="status">
          {text().missing(editor.missing.value)}
        </p>
      )}
    </>
  );
}

function Explanation({ document }: { document: OpenDocument }) {
  if (!useIsScan(document)) return <p class="quiet">{text().explanation}</p>;
  return (
    <>
      <p role="status">{recognitionText().offer}</p>
      <div class="panel-buttons">
        <Button kind="primary" testId="recognize-first" onClick={() => takeOffer(document)}>
          {recognitionText().title}
        </Button>
      </div>
    </>
  );
}

function SizeField({ editor, size }: { editor: ParagraphEditor; size: number }) {
  const typed = useSignal<string | undefined>(undefined);
  const take = () => {
    const points = Number(typed.value?.replace(',', '.'));
    typed.value = undefined;
    if (points >= 1 && points <= 1000) editor.style({ fontSize: points });
  };
  return (
    <TextField
      label={text().size}
      value={typed.value ?? String(Math.round(size * 10) / 10)}
      testId="edit-size"
      onChange={(value) => (typed.value = value)}
      onLeave={take}
    />
  );
}

/** Of the selected letters, or of the whole paragraph when none are. */
function Looks({ editor }: { editor: ParagraphEditor }) {
  const looks = editor.looks.value;
  if (!looks) return null;
  const alignments = [
    ['leftEdge', 'M4 5h12M4 10h7M4 15h10', text().left],
    ['middle', 'M4 5h12M6.5 10h7M4.5 15h11', text().center],
    ['rightEdge', 'M4 5h12M9 10h7M6 15h10', text().right],
    ['justified', 'M4 5h12M4 10h12M4 15h12', text().justified],
  ] as const;
  // Lines can stay justified, but not become so.
  const offered = alignments.filter(([name]) => name !== 'justified' || editor.isJustified);
  const families: { value: FontFamily | 'own'; label: string }[] = [
    { value: 'own', label: text().ownFont },
    { value: 'sans', label: text().sans },
    { value: 'serif', label: text().serif },
    { value: 'mono', label: text().mono },
  ];
  return (
    <>
      {/* The letters stay selected. */}
      <div class="edit-buttons" onMouseDown={(event) => event.preventDefault()}>
        <Button
          icon="M6 4h5a3 3 0 0 1 0 6H6zM6 10h6a3.2 3.2 0 0 1 0 6.4H6z"
          title={`${text().bold} (Ctrl+B)`}
          pressed={looks.bold}
          onClick={() => editor.style({ bold: !looks.bold })}
        />
        <Button
          icon="M9 4h6M5 16h6M12 4L8 16"
          title={`${text().italic} (Ctrl+I)`}
          pressed={looks.italic}
          onClick={() => editor.style({ italic: !looks.italic })}
        />
        <span class="spacer" />
        {offered.map(([alignment, icon, title]) => (
          <Button
            key={alignment}
            icon={icon}
            title={title}
            pressed={editor.shownAlignment === alignment}
            testId={`edit-${alignment}`}
            onClick={() => editor.align(alignment)}
          />
        ))}
      </div>
      <div class="fields-in-row">
        <SizeField editor={editor} size={looks.fontSize} />
        <ColourField
          label={text().colour}
          value={looks.color}
          onChange={(color) => editor.style({ color })}
        />
      </div>
      <ChoiceField
        label={text().font}
        choices={families}
        value={looks.fontFamily ?? 'own'}
        onChange={(family) => editor.style({ fontFamily: family === 'own' ? undefined : family })}
      />
    </>
  );
}
