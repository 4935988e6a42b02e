import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import {
  type AppliedHeaderFooter,
  type TextSlot,
  applyHeaderFooter,
  textSlots,
  updateHeaderFooter,
} from '../../bridge/stamps';
import { type OpenDocument, changedPage } from '../../documents/open-document';
import { PagesField, pagesTyped, typedPages, typedSelection } from '../../pages/pages-field';
import { stampFont } from '../../viewer/stamp-font';
import { previewStamps } from '../../stamps/stamp-preview';
import { countAsTyped, putOnPages } from '../../stamps/unsaved-stamp';
import { currentViewer } from '../../viewer/viewer-view';
import { Button } from '../../widgets/button';
import { ColourField } from '../../widgets/colour-field';
import { attempt } from '../../widgets/notices';
import { NumberField } from '../../widgets/number-field';
import { changeAnywhere, closePanel } from './entries';
import { coverTexts, drawHeaderFooter } from './preview';
import { type Settings, asHeaderFooter, finish, keepNew, newSettings, settingsOf } from './settings';
import { text } from './texts';

const textsOf = (settings: Settings) => textSlots.map((slot) => settings[slot]).join('');
const missingIn = (texts: string) => stampFont.value?.missing(texts) ?? [];

/** Of a new one, or of `entry`, which is on the pages already. */
export function HeaderFooterForm({ document, entry, mayClose, close }: {
  document: OpenDocument;
  entry: AppliedHeaderFooter | undefined;
  mayClose: boolean;
  close: () => void;
}) {
  const settings = useSignal<Settings>(entry ? settingsOf(entry.spec) : newSettings(document));
  const pageCount = document.pages.value.length;
  const pages = useSignal(
    entry
      ? typedPages(entry.spec.pages.filter((index) => index < pageCount), pageCount)
      : typedSelection(document),
  );
  const isWorking = useSignal(false);
  const change = (changed: Partial<Settings>) => {
    settings.value = { ...settings.value, ...changed };
    // Who looks at something else meanwhile finds a new one as it was left.
    if (!entry) keepNew(document, settings.value);
  };

  useEffect(
    () =>
      previewStamps(
        document,
        (view) => {
          if (isWorking.value) return [];
          const indices = pagesTyped(pages.value, document.pages.value.length);
          return [
            ...(entry ? coverTexts(view, entry) : []),
            ...(indices?.includes(view.index.value) ? drawHeaderFooter(view, settings.value) : []),
          ];
        },
        closePanel,
      ),
    [document],
  );

  const former = useRef({ settings: settings.peek(), pages: pages.peek() });
  useEffect(() => {
    const isSeen = () => {
      const isChanged =
        settings.value !== former.current.settings || pages.value !== former.current.pages;
      return entry ? isChanged : Boolean(textsOf(settings.value));
    };
    return countAsTyped(document, isSeen, apply);
  }, [document]);

  const indices = pagesTyped(pages.value, pageCount);
  const texts = textsOf(settings.value);
  const missing = missingIn(texts);

  async function apply() {
    const indices = pagesTyped(pages.peek(), document.pages.peek().length);
    const missing = missingIn(textsOf(settings.peek()));
    if (missing.length > 0) throw new Error(text().missing(missing.join(' ')));
    if (!indices) throw new Error(text().whichPages);
    const spec = asHeaderFooter(settings.peek(), indices);
    const chosen = new Set(indices);
    isWorking.value = true;
    try {
      if (entry) await changeAnywhere(document, () => updateHeaderFooter(document.id, entry.id, spec));
      else {
        await document.change(
          () => applyHeaderFooter(document.id, spec),
          (former) => former.map((page, index) => (chosen.has(index) ? changedPage(page) : page)),
        );
      }
      finish(document, settings.peek());
      close();
    } finally {
      isWorking.value = false;
    }
  }

  return (
    <>
      <Texts document={document} settings={settings.value} change={change} />
      <Looks settings={settings.value} change={change} />
      <PagesField
        value={pages.value}
        pageCount={pageCount}
        testId="stamp-pages"
        onInput={(value) => (pages.value = value)}
      />
      <div class="tool-panel-end">
        {missing.length > 0 && (
          <p class="failure" role="alert">
            {text().missing(missing.join(' '))}
          </p>
        )}
        <div class="stamp-ends">
          <Button
            kind="primary"
            testId="stamp-apply"
            disabled={!texts || !indices || missing.length > 0 || isWorking.value}
            onClick={() => void attempt(applyHeaderFooter, () => putOnPages(document, apply))}
          >
            {entry ? text().save : text().apply}
          </Button>
          {mayClose && (
            <Button kind="outlined" testId="stamp-cancel" onClick={close}>
              {text().cancel}
            </Button>
          )}
        </div>
      </div>
    </>
  );
}

interface PartProps {
  settings: Settings;
  change: (changed: Partial<Settings>) => void;
}

/** Scrolls the page in view to where the text stands, unless that is seen already. */
function revealSlot(document: OpenDocument, slot: TextSlot) {
  const at = textSlots.indexOf(slot);
  const area = { x: (at % 3) / 3, y: at < 3 ? 0 : 0.88, width: 1 / 3, height: 0.12 };
  currentViewer.peek()?.reveal(document.currentPage.peek(), area);
}

function Texts({ document, settings, change }: PartProps & { document: OpenDocument }) {
  const fields = useRef<HTMLDivElement>(null);
  const slot = useRef<TextSlot>('footerCenter');
  const fieldOf = (name: TextSlot) =>
    fields.current!.querySelector<HTMLInputElement>(`[name=${name}]`)!;

  useEffect(() => {
    // Letters typed now are for it; on the page they are the keys of tools.
    const field = fieldOf(textSlots.find((name) => settings[name]) ?? 'footerCenter');
    field.focus();
    field.setSelectionRange(field.value.length, field.value.length);
  }, []);

  function insert(token: string) {
    const field = fieldOf(slot.current);
    const { selectionStart, selectionEnd } = field;
    field.focus();
    field.setRangeText(token, selectionStart ?? 0, selectionEnd ?? 0, 'end');
    revealSlot(document, slot.current);
    change({ [slot.current]: field.value });
  }

  const columns = [text().left, text().center, text().right];
  const rows = [text().header, text().footer];
  return (
    <div ref={fields} class="stamp-texts">
      {rows.map((row, group) => (
        <div key={row} class="field" role="group" aria-label={row}>
          <span class="field-label">{row}</span>
          {textSlots.slice(group * 3, group * 3 + 3).map((name, column) => (
            <label key={name}>
              <span class="quiet">{columns[column]}</span>
              <input
                name={name}
                value={settings[name]}
                autocomplete="off"
                spellcheck={false}
                data-testid={`stamp-${name}`}
                onFocus={() => (slot.current = name)}
                onInput={(event) => {
                  revealSlot(document, name);
                  change({ [name]: event.currentTarget.value });
                }}
              />
            </label>
          ))}
        </div>
      ))}
      <div class="field" role="group" aria-label={text().insert}>
        <span class="field-label">{text().insert}</span>
        <div class="stamp-tokens">
          {(['page', 'pages', 'date'] as const).map((token) => (
            <Button
              key={token}
              kind="outlined"
              title={`{${token}}`}
              testId={`insert-${token}`}
              onClick={() => insert(`{${token}}`)}
            >
              {text()[token]}
            </Button>
          ))}
        </div>
      </div>
    </div>
  );
}

const pointsPerMillimetre = 72 / 25.4;

function Looks({ settings, change }: PartProps) {
  return (
    <>
      <div class="fields-in-row">
        <NumberField
          label={text().size}
          value={settings.fontSize}
          min={1}
          max={400}
          digits={1}
          testId="stamp-size"
          onChange={(fontSize) => change({ fontSize })}
        />
        <ColourField
          label={text().colour}
          value={settings.color}
          onInput={(color) => change({ color: { ...color, a: settings.color.a } })}
        />
      </div>
      <div class="fields-in-row">
        <NumberField
          label={text().margin}
          value={settings.marginPts / pointsPerMillimetre}
          min={0}
          max={200}
          digits={1}
          testId="stamp-margin"
          onChange={(margin) => change({ marginPts: margin * pointsPerMillimetre })}
        />
        <NumberField
          label={text().first}
          value={settings.startNumber}
          min={-99999}
          max={999999}
          testId="stamp-first"
          onChange={(startNumber) => change({ startNumber })}
        />
      </div>
    </>
  );
}
