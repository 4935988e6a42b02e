import type { Size } from '../bridge/boxes';
import { pixelRatio } from './pixel-ratio';

/** The first page of a document that the engine has, as large as there is room for it. */
export function PagePicture({ id, size, room, enlargement = 1, ...image }: {
  id: string;
  size: Size;
  room: Size;
  /** Drawn that much larger and made small by the web view: lines are never drawn thinner than a pixel. */
  enlargement?: number;
  alt: string;
  title?: string;
  class?: string;
}) {
  const scale = Math.min(room.width / size.width, room.height / size.height);
  return (
    <img
      {...image}
      class={`page-image ${image.class ?? ''}`}
      src={window.orvan.pageImageUrl(id, 0, scale * pixelRatio.value * enlargement, 0)}
      draggable={false}
      width={Math.round(size.width * scale)}
      height={Math.round(size.height * scale)}
    />
  );
}
