import { type ReadonlySignal, computed, useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import type { Size } from '../../bridge/boxes';
import { type Watermark, applyWatermark } from '../../bridge/stamps';
import { type OpenDocument, changedAt } from '../../documents/open-document';
import { PagesField, pagesTyped, putOnPages, typedSelection } from '../../pages/pages-field';
import { choosePicture } from '../../files/picture-file';
import { stampFont, whyNotWritten } from '../../fonts/stamp-font';
import { previewStamps } from '../../stamps/stamp-preview';
import { StampInWork } from '../../stamps/stamp-in-work';
import { Button } from '../../widgets/button';
import { ColourField } from '../../widgets/colour-field';
import { Failure } from '../../widgets/failure';
import { CheckField, RadioField, TextField, bind, bindOne } from '../../widgets/field';
import { attempt } from '../../widgets/notices';
import { NumberField } from '../../widgets/number-field';
import { closeToolPanel } from '../../workspace/places';
import { partThatFits, pictureWidth, textSize } from './placing';
import { drawWatermark } from './preview';
import { beginFor, change, changeLooks, finish, looks, picture, settings, words } from './settings';
import { text } from './texts';

const closePanel = () => closeToolPanel('watermark');

const hasContent = () =>
  settings.value.kind === 'text' ? words.value.trim() !== '' : picture.value !== undefined;

const whyOff = () => (settings.value.kind === 'text' ? whyNotWritten(words.value) : undefined);

export function WatermarkPanel({ document }: { document: OpenDocument }) {
  const typedPages = useSignal(typedSelection(document));
  const field = useRef<HTMLDivElement>(null);
  // Letters typed now are for the watermark; on the page they are the keys of tools.
  useEffect(() => field.current?.querySelector('input')!.select(), []);
  // Who turns to another document, or opens one, has not asked to stamp that.
  useEffect(() => closePanel, [document]);

  const scale = useMemo(() => computed(() => scaleOn(meantPages(document, typedPages.value))), [document]);
  const stamp = useMemo(() => watermarkInWork(document, typedPages, scale), [document]);
  // Puts the former document's watermark on its pages before another is begun.
  useLayoutEffect(() => stamp.begin(), [stamp]);
  useLayoutEffect(() => beginFor(document), [document]);
  useEffect(
    () =>
      previewStamps(
        document,
        (view) => {
          const indices = pagesTyped(typedPages.value, document.pages.value.length);
          const isMeant = indices?.includes(view.index.value);
          return isMeant && stamp.isPreviewed ? drawWatermark(view, scale.value) : [];
        },
        closePanel,
      ),
    [stamp],
  );

  const pageCount = document.pages.value.length;
  const indices = pagesTyped(typedPages.value, pageCount);
  const isApplied = stamp.isOnPages && !stamp.isChanged;
  const isText = settings.value.kind === 'text';

  function cancel() {
    stamp.giveUp();
    finish();
    closePanel();
  }

  return (
    <>
      <RadioField
        label={text().kind}
        choices={[
          { value: 'text', label: text().aText },
          { value: 'image', label: text().aPicture },
        ]}
        {...bindOne(settings.value, change, 'kind')}
      />
      {isText ? (
        <div ref={field}>
          <TextField
            label={text().words}
            {...bind(words)}
            placeholder={text().draft}
            testId="watermark-text"
          />
        </div>
      ) : (
        <PictureField />
      )}
      <Looks isText={isText} scale={scale.value} />
      <PagesField {...bind(typedPages)} pageCount={pageCount} testId="watermark-pages" />
      <p class="quiet">{text().stays}</p>
      <div class="tool-panel-end">
        <Failure reason={whyOff()} />
        <div class="panel-buttons ends">
          {!stamp.isOnPages && (
            <Button kind="outlined" testId="watermark-cancel" onClick={cancel}>
              {text().cancel}
            </Button>
          )}
          <Button
            kind="primary"
            testId="watermark-apply"
            disabled={!hasContent() || Boolean(whyOff()) || !indices || isApplied || stamp.isWorking.value}
            onClick={() => void attempt(applyWatermark, () => stamp.put())}
          >
            {putOnPages(indices, pageCount)}
          </Button>
        </div>
        {isApplied && (
          <p class="quiet" role="status">
            {text().applied(indices!.length)}
          </p>
        )}
      </div>
    </>
  );
}

function meantPages(document: OpenDocument, typedPages: string) {
  const pages = document.pages.value;
  return pagesTyped(typedPages, pages.length)?.map((index) => pages[index]!) ?? pages;
}

/** The chosen one; else the watermark is as large as it can be to stand on all these pages whole. */
function scaleOn(pages: readonly Size[]) {
  const { chosenScale, degrees } = looks();
  const fitting = (scale: number, page: Size) => {
    const size = fullSize(page);
    return size ? Math.min(scale, partThatFits(page, size, degrees)) : scale;
  };
  return chosenScale ?? pages.reduce(fitting, 1);
}

function fullSize(page: Size): Size | undefined {
  if (settings.value.kind === 'image') {
    const pixels = picture.value?.pixels;
    const width = pictureWidth(page, 1);
    return pixels && { width, height: (width * pixels.height) / pixels.width };
  }
  const text = words.value.trim();
  const box = text ? stampFont.value?.measure(text, textSize(page, 1)) : undefined;
  return box && { width: box.width, height: box.top - box.bottom };
}

function watermarkInWork(
  document: OpenDocument,
  typedPages: ReadonlySignal<string>,
  scale: ReadonlySignal<number>,
) {
  const pagesMeant = () => pagesTyped(typedPages.value, document.pages.value.length);
  return new StampInWork(document, {
    choices: computed(() => [settings.value, words.value, picture.value, typedPages.value]),
    hasContent,
    problem: () => whyOff() ?? (pagesMeant() ? undefined : text().whichPages),
    write(inPlaceOf) {
      const indices = pagesMeant()!;
      const watermark = watermarkOn(indices, scale.peek());
      const apply = () => applyWatermark(document.id, watermark);
      return document.change(apply, (former) => changedAt(former, indices), undefined, { inPlaceOf });
    },
    written: finish,
    ended: () => beginFor(document),
  });
}

function watermarkOn(pages: number[], scale: number): Watermark {
  const { kind, color, isTiled } = settings.peek();
  const { opacity, degrees } = looks();
  return {
    kind,
    text: kind === 'text' ? words.peek() : null,
    imageBase64: kind === 'image' ? picture.peek()!.base64 : null,
    color,
    opacity,
    rotationDeg: degrees,
    scale,
    placement: isTiled ? 'tile' : 'center',
    pages,
  };
}

function Looks({ isText, scale }: { isText: boolean; scale: number }) {
  const { opacity } = looks();
  return (
    <>
      <div class="fields-in-row">
        <NumberField
          label={text().size}
          value={scale * 100}
          min={10}
          max={500}
          step={10}
          onChange={(percent) => changeLooks({ chosenScale: percent / 100 })}
        />
        <NumberField
          label={text().opacity}
          value={opacity * 100}
          min={1}
          max={100}
          step={5}
          onChange={(percent) => changeLooks({ opacity: percent / 100 })}
        />
      </div>
      <div class="fields-in-row">
        <NumberField
          label={text().angle}
          min={-180}
          max={180}
          step={5}
          testId="watermark-angle"
          {...bindOne(looks(), changeLooks, 'degrees')}
        />
        {isText && (
          <ColourField
            label={text().colour}
            value={settings.value.color}
            onInput={(color) => change({ color })}
          />
        )}
      </div>
      {isText && (
        <CheckField label={text().repeat} {...bindOne(settings.value, change, 'isTiled')} />
      )}
    </>
  );
}

function PictureField() {
  const choose = async () => (picture.value = (await choosePicture()) ?? picture.value);
  return (
    <div class="field">
      {picture.value && <span class="stamp-file">{picture.value.name}</span>}
      <Button kind="outlined" icon="picture" onClick={() => void attempt(choosePicture, choose)}>
        {picture.value ? text().otherPicture : text().choosePicture}
      </Button>
    </div>
  );
}
