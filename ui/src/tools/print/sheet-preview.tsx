import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { Size } from '../../bridge/boxes';
import type { PrintSheet } from '../../bridge/printing';
import { Button } from '../../widgets/button';
import { pixelRatio } from '../../widgets/pixel-ratio';
import { placePage, sideOf } from './paper';
import { text } from './texts';

const largest = { width: 300, height: 360 };

/** One sheet after the other as they come out of the printer. */
export function SheetPreview({ copyId, sheets, pages, isGrey, isTwoSided }: {
  /** The document that is printed, with its drawings; none while it is being made. */
  copyId: string | undefined;
  sheets: readonly PrintSheet[];
  pages: readonly Size[];
  isGrey: boolean;
  isTwoSided: boolean;
}) {
  const chosen = useSignal(0);
  useEffect(() => {
    if (chosen.value >= sheets.length) chosen.value = 0;
  }, [sheets.length]);
  const place = Math.min(chosen.value, sheets.length - 1);
  const sheet = sheets[place];
  if (!sheet) return <div class="print-preview in-column" />;
  const side = isTwoSided ? sideOf(sheets, place) : undefined;
  return (
    <div class="print-preview in-column">
      <div class="print-sheet-room" style={{ height: `${largest.height}px` }}>
        <Sheet copyId={copyId} sheet={sheet} pages={pages} isGrey={isGrey} />
      </div>
      <div class="print-leafing in-row">
        <Button
          icon="chevronLeft"
          title={text().previousPage}
          disabled={place <= 0}
          onClick={() => (chosen.value = place - 1)}
        />
        <span data-testid="print-sheet">
          {side
            ? `${text().sheet(side.sheet, side.sheetCount)}, ${side.isBack ? text().back : text().front}`
            : text().sheet(place + 1, sheets.length)}
        </span>
        <Button
          icon="chevronRight"
          title={text().nextPage}
          disabled={place >= sheets.length - 1}
          onClick={() => (chosen.value = place + 1)}
        />
      </div>
    </div>
  );
}

function Sheet({ copyId, sheet, pages, isGrey }: {
  copyId: string | undefined;
  sheet: PrintSheet;
  pages: readonly Size[];
  isGrey: boolean;
}) {
  const { sheet: paper, rect } = placePage(sheet.sourceSize, sheet.paperSize, pages);
  const scale = Math.min(largest.width / paper.width, largest.height / paper.height);
  const pixels = (points: number) => `${points * scale}px`;
  const pictureScale = (rect.width * scale * pixelRatio.value) / sheet.sourceSize.width;
  return (
    <div class="print-sheet" style={{ width: pixels(paper.width), height: pixels(paper.height) }}>
      {copyId && (
        <img
          alt=""
          src={window.orvan.pageImageUrl(copyId, sheet.pageIndex, pictureScale, 0)}
          class={isGrey ? 'is-grey' : ''}
          style={{
            left: pixels(rect.x),
            top: pixels(rect.y),
            width: pixels(rect.width),
            height: pixels(rect.height),
          }}
        />
      )}
    </div>
  );
}
