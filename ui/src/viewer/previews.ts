import type { OpenDocument, Page } from '../documents/open-document';
import { pixelRatio } from '../widgets/pixel-ratio';
import { freePicture } from './free-picture';
import type { PictureLoader, PictureRequest } from './picture-loader';

interface Preview {
  look: number;
  scale: number;
  /** None for a page that could not be drawn. */
  picture?: HTMLImageElement;
}

/** How many are kept. */
export const mostPreviews = 600;
/** CSS pixels that a preview is drawn to fit into: twice a small thumbnail, which halves cleanly. */
const width = 232;
const height = 336;

/**
 * Small pictures of a document's pages: the thumbnails, and what the viewer shows of a page until
 * its full picture is there. The ones used last are kept.
 */
export class Previews {
  #previews = new Map<number, Preview>();
  #listeners = new Set<(page: Page) => void>();

  constructor(
    private document: OpenDocument,
    private loader: PictureLoader,
  ) {}

  /** The newest picture of the page, even if it shows an earlier state. */
  get(page: Page) {
    const preview = this.#previews.get(page.id);
    if (!preview) return undefined;
    this.#previews.delete(page.id);
    this.#previews.set(page.id, preview);
    return preview.picture;
  }

  /** Calls back whenever a page's preview has come. */
  listen(callback: (page: Page) => void) {
    this.#listeners.add(callback);
    return () => this.#listeners.delete(callback);
  }

  /** A request for the preview, unless it is there or on its way. */
  request(page: Page): PictureRequest | undefined {
    const scale = Math.min(width / page.width, height / page.height) * pixelRatio.peek();
    const kept = this.#previews.get(page.id);
    if (kept?.look === page.look && kept.scale === scale) return undefined;
    if (this.loader.isLoading(page, scale)) return undefined;
    return {
      document: this.document,
      page,
      scale,
      accept: (picture) => this.#keep(page, scale, picture),
      fail: () => this.#keep(page, scale),
    };
  }

  #keep(page: Page, scale: number, picture?: HTMLImageElement) {
    this.#drop(page.id);
    this.#previews.set(page.id, { look: page.look, scale, picture });
    if (this.#previews.size > mostPreviews) {
      const [oldest] = this.#previews.keys();
      this.#drop(oldest!);
    }
    for (const listener of this.#listeners) listener(page);
  }

  clear() {
    for (const pageId of [...this.#previews.keys()]) this.#drop(pageId);
  }

  #drop(pageId: number) {
    freePicture(this.#previews.get(pageId)?.picture);
    this.#previews.delete(pageId);
  }
}
