import type { ComponentChildren } from 'preact';
import { useEffect } from 'preact/hooks';
import type { OpenDocument } from '../documents/open-document';
import { whyForbidden } from '../documents/permissions';
import { Button } from '../widgets/button';
import { ColourField, hex } from '../widgets/colour-field';
import { attempt } from '../widgets/notices';
import { stampFont } from '../fonts/stamp-font';
import { NumberField } from '../widgets/number-field';
import { endDrawing, useDrawingTool, usedKind } from './draw-tool';
import { keepDrawings } from './drafts';
import { selectedDrawings } from './drawing-selection';
import type { Color, Drawing } from './drawings';
import { type Look, allKinds, colours, kinds, lookOf, rememberLook } from './looks';
import { layOutAgain } from './text-lines';
import { text } from './texts';
import { restyleTyping, typing, wordsTyped } from './typing';

/** The tools with the look of what they draw; `children` are further ones, with a `hint` while in use. */
export function DrawTools({ document, hint, children }: {
  document: OpenDocument;
  hint?: string;
  children: ComponentChildren;
}) {
  useEffect(() => endDrawing, [document]);
  const used = usedKind();
  const reason = whyForbidden(document, 'annotate');
  return (
    <>
      <div class="tool-buttons of-five" role="group" aria-label={text().tools}>
        {children}
        {allKinds.map((kind) => (
          <Button
            key={kind}
            icon={kinds[kind].icon}
            title={reason ?? text()[kind] + (kinds[kind].key ? ` (${kinds[kind].key})` : '')}
            disabled={reason !== undefined}
            pressed={used === kind}
            testId={`draw-${kind}`}
            onClick={() => void attempt(useDrawingTool, () => useDrawingTool(kind, 'button'))}
          />
        ))}
      </div>
      <p class="quiet">
        {reason ?? hint ?? (used ? `${text().howTo[used]} ${text().escape}` : text().howTo.none)}
      </p>
      <Looks document={document} />
    </>
  );
}

/** Of the tool in use, or of what is selected or typed. Each kind of drawing keeps the last one. */
function Looks({ document }: { document: OpenDocument }) {
  const used = usedKind();
  const typed = typing.value?.drawing;
  const selected = typed || used ? [] : selectedDrawings(document);
  const chosen = typed ? [typed] : selected;
  const changedKinds = used ? [used] : [...new Set(chosen.map(({ kind }) => kind))];
  const [first] = changedKinds;
  if (!first) return null;
  const look: Look = used ? lookOf(used) : chosen[0]!;
  const has = (part: keyof Look) => changedKinds.every((kind) => kinds[kind].has.includes(part));

  function change(changed: Partial<Look>) {
    for (const kind of changedKinds) rememberLook(kind, changed);
    if (typed) restyleTyping(changed);
    else if (!used) keep(selected.map((drawing) => ({ ...drawing, ...changed })), 'look');
  }
  function keep(drawings: readonly Drawing[], name: string) {
    const pages = document.pages.peek();
    const laidOut = drawings.map((drawing) =>
      drawing.kind === 'text' ? layOutAgain(drawing, pages.find(({ id }) => id === drawing.page)!) : drawing,
    );
    void keepDrawings(document, laidOut, name);
  }
  const missing = stampFont.value?.missing(typed ? wordsTyped(typing.value!) : wordsOf(selected)) ?? [];
  const pictures = selected.filter(({ picture }) => picture);
  return (
    <>
      <div class="fields-in-row">
        {has('color') && (
          <ColourField
            label={text().colour}
            value={look.color}
            onInput={({ r, g, b }) => change({ color: { r, g, b } })}
          />
        )}
        <NumberField
          label={text().opacity}
          value={look.opacity * 100}
          min={5}
          max={100}
          step={5}
          onChange={(percent) => change({ opacity: percent / 100 })}
        />
      </div>
      {has('color') && <Colours value={look.color} onChange={(color) => change({ color })} />}
      {has('strokeWidth') && (
        <NumberField
          label={text().width}
          value={look.strokeWidth}
          min={1}
          max={40}
          digits={1}
          onChange={(strokeWidth) => change({ strokeWidth })}
        />
      )}
      {has('fontSize') && (
        <NumberField
          label={text().size}
          value={look.fontSize ?? 12}
          min={4}
          max={144}
          digits={1}
          onChange={(fontSize) => change({ fontSize })}
        />
      )}
      {missing.length > 0 && (
        <p class="failure" role="status">
          {text().missing(missing.join(' '))}
        </p>
      )}
      {pictures.length > 0 && pictures.length === selected.length && (
        <NumberField
          label={text().angle}
          value={pictures[0]!.rotation ?? 0}
          min={-360}
          max={360}
          step={5}
          onChange={(rotation) => keep(pictures.map((one) => ({ ...one, rotation })), 'turn')}
        />
      )}
    </>
  );
}

const wordsOf = (drawings: readonly Drawing[]) => drawings.map(({ text: words = '' }) => words).join('');

/** The usual ones at one click. */
function Colours({ value, onChange }: { value: Color; onChange: (colour: Color) => void }) {
  return (
    <div
      class="drawing-colours in-row"
      role="group"
      aria-label={text().colour}
      // Typing goes on.
      onMouseDown={(event) => event.preventDefault()}
    >
      {Object.entries(colours).map(([name, colour]) => (
        <button
          key={name}
          type="button"
          title={text().colours[name as keyof typeof colours]}
          aria-pressed={hex(colour) === hex(value)}
          style={{ background: hex(colour) }}
          onClick={() => onChange(colour)}
        />
      ))}
    </div>
  );
}
