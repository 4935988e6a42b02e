import type { Signal } from '@preact/signals';
import type { CropRect } from '../../bridge/pages';
import { followPointer } from '../../widgets/follow-pointer';
import { areaBetween, dragArea, handles } from './area';
import { text } from './texts';

const percent = (fraction: number) => `${fraction * 100}%`;

/**
 * Follows the pointer until it is released. `change` gives the area for where it was pressed and
 * where it is, in fractions of the page.
 */
function drag(
  start: PointerEvent,
  area: Signal<CropRect>,
  change: (x1: number, y1: number, x2: number, y2: number) => CropRect,
) {
  start.preventDefault();
  start.stopPropagation();
  const layer = (start.currentTarget as Element).closest('.crop-layer')!;
  const { left, top, width, height } = layer.getBoundingClientRect();
  const toPage = (event: PointerEvent): [number, number] => [
    (event.clientX - left) / width,
    (event.clientY - top) / height,
  ];
  followPointer((event) => (area.value = change(...toPage(start), ...toPage(event))));
}

/** Lies over a page; what is outside the area is shaded. */
export function CropFrame({ area }: { area: Signal<CropRect> }) {
  const before = area.value;
  const { x, y, width, height } = before;
  return (
    <div class="crop-layer" onPointerDown={(event) => drag(event, area, areaBetween)}>
      <div
        class="crop-frame"
        role="group"
        aria-label={text().frame}
        style={{
          left: percent(x),
          top: percent(y),
          width: percent(width),
          height: percent(height),
        }}
        onPointerDown={(event) =>
          drag(event, area, (x1, y1, x2, y2) => dragArea(before, undefined, x2 - x1, y2 - y1))
        }
      >
        {handles.map((handle) => (
          <span
            key={`${handle.x} ${handle.y}`}
            class={`crop-handle x${handle.x} y${handle.y}`}
            onPointerDown={(event) =>
              drag(event, area, (x1, y1, x2, y2) => dragArea(before, handle, x2 - x1, y2 - y1))
            }
          />
        ))}
      </div>
    </div>
  );
}
