import type { OpenDocument, Page } from '../documents/open-document';
import { freePicture } from './free-picture';
import type { Box } from './layout';

export interface PictureRequest {
  document: OpenDocument;
  page: Page;
  /** Pixels for one point. */
  scale: number;
  /** Only this part of the page, in pixels of its whole picture. */
  area?: Box;
  accept(picture: HTMLImageElement): void;
  fail(): void;
}

/** Gives the picture that a surface needs most right now, if it needs any. */
type PictureSource = () => PictureRequest | undefined;

interface Source {
  next: PictureSource;
  order: number;
}

/** Milliseconds after which a page counts as one that may never be drawn. */
const longestWait = 1000;

const newPicture = (src: string) => Object.assign(new Image(), { alt: '', draggable: false, src });

/**
 * Loads pictures of pages, a few at a time. Nothing is queued: whenever a place is free, the
 * sources are asked anew, in order, so what has scrolled away before its turn is never asked for.
 * A request under way is not cancelled, as the engine would draw the page all the same: it is the
 * small number at once that keeps the engine free for what is on the screen.
 */
export class PictureLoader {
  #sources: Source[] = [];
  #running = new Map<PictureRequest, { source: Source; isSlow: boolean }>();
  #wakeIsPlanned = false;
  #ahead?: { look: number; scale: number; picture: HTMLImageElement };

  constructor(private atOnce: number) {}

  /** Sources with a lower order are served first. Answers a function that takes the source out. */
  addSource(order: number, next: PictureSource) {
    const source = { next, order };
    this.#sources = [...this.#sources, source].sort((a, b) => a.order - b.order);
    return () => {
      this.#sources = this.#sources.filter((other) => other !== source);
      this.wake();
    };
  }

  /** To be called whenever a surface may need other pictures than before. */
  wake() {
    if (this.#wakeIsPlanned) return;
    this.#wakeIsPlanned = true;
    queueMicrotask(() => {
      this.#wakeIsPlanned = false;
      this.#fill();
      freePicture(this.#ahead?.picture);
      this.#ahead = undefined;
    });
  }

  /**
   * Loads the whole picture of a page for a surface that is yet to come. What that does not ask for
   * at once is given up.
   */
  async loadAhead(document: OpenDocument, index: number, scale: number) {
    const version = document.contentVersion;
    const page = document.pages.peek()[index];
    if (version === undefined || !page) return;
    const picture = newPicture(window.orvan.pageImageUrl(document.id, index, scale, version));
    this.#ahead = { look: page.look, scale, picture };
    // The surface tells of a page that cannot be drawn.
    await picture.decode().catch(() => {});
  }

  #takeAhead({ page, scale, area }: PictureRequest) {
    const ahead = this.#ahead;
    if (area || ahead?.look !== page.look || ahead.scale !== scale) return undefined;
    this.#ahead = undefined;
    return ahead.picture;
  }

  isLoading(page: Page, scale: number) {
    for (const request of this.#running.keys())
      if (!request.area && request.page.look === page.look && request.scale === scale) return true;
    return false;
  }

  isLoadingPart(page: Page) {
    for (const { area, page: other } of this.#running.keys())
      if (area && other.look === page.look) return true;
    return false;
  }

  #fill() {
    for (const source of this.#sources) {
      // What is less urgent waits until the more urgent is there, and does not slow it down.
      const isUrgent = ({ order }: Source) => order < source.order;
      if (this.#loading().some((other) => !other.isSlow && isUrgent(other.source))) return;
      while (this.#loading().length < this.atOnce) {
        const request = source.next();
        if (!request || !this.#start(request, source)) break;
      }
    }
  }

  /** Without what was asked for by surfaces that have gone, such as those of another document. */
  #loading() {
    return [...this.#running.values()].filter(({ source }) => this.#sources.includes(source));
  }

  #start(request: PictureRequest, source: Source) {
    const { document, page, scale, area } = request;
    const version = document.contentVersion;
    const index = document.pages.peek().findIndex(({ look }) => look === page.look);
    if (version === undefined || index < 0) return false;
    const picture =
      this.#takeAhead(request) ??
      newPicture(window.orvan.pageImageUrl(document.id, index, scale, version, area));
    const state = { source, isSlow: false };
    this.#running.set(request, state);
    const timer = setTimeout(() => {
      state.isSlow = true;
      this.wake();
    }, longestWait);
    const end = (picture?: HTMLImageElement) => {
      clearTimeout(timer);
      this.#end(request, version, picture);
    };
    picture.decode().then(
      () => end(picture),
      () => end(),
    );
    return true;
  }

  #end(request: PictureRequest, version: number, picture?: HTMLImageElement) {
    this.#running.delete(request);
    // A picture drawn while the document changed may show either state: it is asked for again.
    if (request.document.contentVersion === version) {
      if (picture) request.accept(picture);
      else request.fail();
    }
    this.wake();
  }
}
