import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { closeToolPanel } from '../../workspace/places';
import type { OpenDocument, Page } from '../../documents/open-document';
import { cropPages, selectedIndices, showWholePages } from '../../pages/page-edits';
import { type Rect, wholePage } from '../../viewer/places';
import { Button } from '../../widgets/button';
import { RadioField, TextField, bind } from '../../widgets/field';
import { notifyFailure } from '../../widgets/notices';
import { showCropFrame } from './crop-frame';
import { text } from './texts';
import './crop.css';

const closePanel = () => closeToolPanel('crop');

type Scope = 'current' | 'selected' | 'all';

const startArea: Rect = { x: 0.08, y: 0.08, width: 0.84, height: 0.84 };

export function CropPanel({ document }: { document: OpenDocument }) {
  const area = useSignal(startArea);
  const scope = useSignal<Scope>('current');
  const current = document.currentPage.value;
  const page = document.pages.value[current]!;
  const selected = selectedIndices(document);

  useEffect(() => showCropFrame(document, area, closePanel), [document]);
  // Who turns to another document, or opens one, has not asked to crop that.
  useEffect(() => closePanel, [document]);

  function apply(edit: (indices: number[]) => Promise<unknown>) {
    const indices = {
      current: [current],
      selected,
      all: document.pages.value.map((_, index) => index),
    }[scope.value];
    edit(indices).then(() => (area.value = wholePage), notifyFailure);
  }

  const scopes = [
    { value: 'current' as const, label: text().page(current + 1) },
    ...(selected.length
      ? [{ value: 'selected' as const, label: text().selected(selected.length) }]
      : []),
    { value: 'all' as const, label: text().allPages },
  ];
  return (
    <>
      <p class="quiet">{text().explanation}</p>
      <Margins area={area.value} page={page} onChange={(value) => (area.value = value)} />
      <RadioField label={text().applyTo} choices={scopes} {...bind(scope)} />
      <Button
        kind="primary"
        testId="crop-apply"
        onClick={() => apply((indices) => cropPages(document, indices, area.value))}
      >
        {text().title}
      </Button>
      <Button kind="outlined" onClick={() => apply((indices) => showWholePages(document, indices))}>
        {text().showAll}
      </Button>
      <p class="quiet">{text().stays}</p>
    </>
  );
}

const millimetresPerPoint = 25.4 / 72;

/** The same area as four numbers, for exact work and for the keyboard. */
function Margins({ area, page, onChange }: {
  area: Rect;
  page: Page;
  onChange: (area: Rect) => void;
}) {
  const width = page.width * millimetresPerPoint;
  const height = page.height * millimetresPerPoint;
  const margins = {
    top: area.y * height,
    right: (1 - area.x - area.width) * width,
    bottom: (1 - area.y - area.height) * height,
    left: area.x * width,
  };

  function change(side: keyof typeof margins, typed: string) {
    const value = Number(typed.replace(',', '.'));
    const changed = { ...margins };
    changed[side] = value;
    const { top, right, bottom, left } = changed;
    const isSound = value >= 0 && left + right < width - 1 && top + bottom < height - 1;
    if (!isSound) return;
    onChange({
      x: left / width,
      y: top / height,
      width: 1 - (left + right) / width,
      height: 1 - (top + bottom) / height,
    });
  }

  return (
    <div class="field margins" role="group" aria-label={text().margins}>
      <span class="field-label">{text().margins}</span>
      {(['top', 'bottom', 'left', 'right'] as const).map((side) => (
        <TextField
          key={side}
          label={text()[side]}
          value={String(Math.round(margins[side]))}
          onChange={(typed) => change(side, typed)}
        />
      ))}
    </div>
  );
}
