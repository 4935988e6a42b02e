import type { OpenDocument, Page } from '../documents/open-document';
import type { Box } from './layout';
import type { PageTile } from './page-tile';
import type { PageTiles } from './page-tiles';
import type { PictureLoader, PictureRequest } from './picture-loader';
import { type Previews, mostPreviews } from './previews';
import { text } from './texts';

/** Whole pages are drawn up to this size; what is enlarged further is sharp where it is seen. */
const mostPixels = 16_000_000;
/** Pages whose previews are made ahead of a rushing view. */
const lookAhead = 40;

export interface VisiblePage {
  index: number;
  page: Page;
  /** Of the page or of the screen, whichever is smaller. */
  share: number;
}

/** What the pictures have to know of the surface at any moment. */
export interface PictureNeeds {
  pages(): readonly Page[];
  tiles: PageTiles;
  visible(): Iterable<VisiblePage>;
  /** While zooming nothing is drawn, while rushing only previews. */
  motion(): 'none' | 'rushing' | 'zooming';
  /** Of the last scrolling: 1 is downwards. */
  direction(): number;
  /** Pixels of the screen for one point. */
  scale(): number;
  /** The part of a page that is on the screen, with as much around it as asked for in screens. */
  seenPart(index: number, around: number): Box;
}

/** Pixels for one point in the picture of a whole page, which is shown at this scale. */
export function wholeScale({ width, height }: Page, scale: number) {
  return Math.min(scale, 8, Math.sqrt(mostPixels / (width * height)));
}

function holds(outer: Box, inner: Box) {
  return (
    outer.left <= inner.left &&
    outer.top <= inner.top &&
    outer.left + outer.width >= inner.left + inner.width &&
    outer.top + outer.height >= inner.top + inner.height
  );
}

/** Sees to it that the pages near the screen have their pictures, the most urgent first. */
export class PagePictures {
  /** The scale at which a look of a page could not be drawn: it is not tried again and again. */
  #failures = new Map<number, number>();
  #cleanUp: (() => void)[];

  constructor(
    private document: OpenDocument,
    private loader: PictureLoader,
    private previews: Previews,
    private needs: PictureNeeds,
  ) {
    this.#cleanUp = [
      previews.listen((page) => this.#previewCame(page)),
      loader.addSource(0, () => this.#nextVisible()),
      loader.addSource(2, () => this.#nextNear()),
      loader.addSource(3, () => this.#nextPreview()),
    ];
  }

  close() {
    for (const task of this.#cleanUp) task();
  }

  /** What there is already for a page that comes near. */
  begin(tile: PageTile) {
    const page = tile.page.peek();
    const preview = this.previews.get(page);
    if (preview) tile.showPreview(preview);
    if (this.#failures.get(page.look) === this.#scaleOf(page)) this.#showFailure(tile, page);
  }

  #nextVisible(): PictureRequest | undefined {
    const motion = this.needs.motion();
    if (motion === 'zooming') return undefined;
    const visible = [...this.needs.visible()].sort((a, b) => b.share - a.share);
    for (const { page, index } of visible) {
      const request =
        motion === 'rushing'
          ? this.#requestPreview(page)
          : (this.#requestPart(page, index) ?? this.#request(page));
      if (request) return request;
    }
    return motion === 'rushing' ? this.#nextAhead(visible[0]?.index ?? 0) : undefined;
  }

  /** Previews are made faster than pages rush by: with a head start, none is seen empty. */
  #nextAhead(current: number) {
    for (let distance = 1; distance <= lookAhead; distance++) {
      const page = this.needs.pages()[current + distance * this.needs.direction()];
      const request = page && this.previews.request(page);
      if (request) return request;
    }
    return undefined;
  }

  #nextNear(): PictureRequest | undefined {
    if (this.needs.motion() !== 'none') return undefined;
    for (const { page, index } of this.needs.tiles.all.values()) {
      const request = this.needs.tiles.isNear(index.peek()) && this.#request(page.peek());
      if (request) return request;
    }
    return undefined;
  }

  /** With time to spare, previews are made around the place being read: scrolling finds them. */
  #nextPreview(): PictureRequest | undefined {
    if (this.needs.motion() !== 'none') return undefined;
    const current = this.document.currentPage.peek();
    for (let distance = 0; distance < mostPreviews / 2; distance++) {
      for (const index of [current + distance, current - distance]) {
        const page = this.needs.pages()[index];
        const request = page && this.previews.request(page);
        if (request) return request;
      }
    }
    return undefined;
  }

  #requestPreview(page: Page) {
    if (!this.needs.tiles.all.get(page.id)?.isEmpty) return undefined;
    return this.previews.request(page);
  }

  #request(page: Page): PictureRequest | undefined {
    const tile = this.needs.tiles.all.get(page.id);
    const scale = this.#scaleOf(page);
    if (!tile || tile.shows(scale) || this.loader.isLoading(page, scale)) return undefined;
    return {
      document: this.document,
      page,
      scale,
      accept: (picture) => tile.showPicture(picture, page.look, scale),
      fail: () => {
        this.#failures.set(page.look, scale);
        this.#showFailure(tile, page);
      },
    };
  }

  /** What is seen of a page whose whole picture is not sharp, and some way around it. */
  #requestPart(page: Page, index: number): PictureRequest | undefined {
    const tile = this.needs.tiles.all.get(page.id);
    const scale = this.needs.scale();
    if (!tile || this.#scaleOf(page) > scale * 0.99) return undefined;
    const shown = tile.part;
    const isSharp = shown?.look === page.look && shown.scale === scale;
    // A little ahead, so that slow scrolling never meets its edge.
    if (isSharp && holds(shown.area, this.needs.seenPart(index, 0.1))) return undefined;
    if (this.loader.isLoadingPart(page)) return undefined;
    const area = this.needs.seenPart(index, 0.3);
    return {
      document: this.document,
      page,
      scale,
      area,
      accept: (picture) => tile.showPart({ look: page.look, scale, area }, picture),
      fail: () => tile.showPart({ look: page.look, scale, area }),
    };
  }

  #showFailure(tile: PageTile, page: Page) {
    tile.showFailure(text().pageFailed, page.look, this.#failures.get(page.look)!);
  }

  #scaleOf(page: Page) {
    return wholeScale(page, this.needs.scale());
  }

  #previewCame(page: Page) {
    const preview = this.previews.get(page);
    if (preview) this.needs.tiles.all.get(page.id)?.showPreview(preview);
  }
}
