import type { OpenDocument, Page } from '../documents/open-document';

export interface PictureRequest {
  document: OpenDocument;
  page: Page;
  /** Pixels for one point. */
  scale: number;
  accept(picture: HTMLImageElement): void;
  fail(): void;
}

/** Gives the picture that a surface needs most right now, if it needs any. */
export type PictureSource = () => PictureRequest | undefined;

/**
 * Loads pictures of pages, a few at a time. Nothing is queued: whenever a place is free, the
 * sources are asked anew, in order, so what has scrolled away before its turn is never asked for.
 * A request under way is not cancelled, as the engine would draw the page all the same: it is the
 * small number at once that keeps the engine free for what is on the screen.
 */
export class PictureLoader {
  #sources: { next: PictureSource; order: number }[] = [];
  /** With the order of the source that asked. */
  #running = new Map<PictureRequest, number>();
  #wakeIsPlanned = false;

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
    });
  }

  isLoading(page: Page, scale: number) {
    for (const request of this.#running.keys())
      if (request.page.look === page.look && request.scale === scale) return true;
    return false;
  }

  #fill() {
    for (const { next, order } of this.#sources) {
      // What is less urgent waits until the more urgent is there, and does not slow it down.
      if ([...this.#running.values()].some((running) => running < order)) return;
      while (this.#running.size < this.atOnce) {
        const request = next();
        if (!request || !this.#start(request, order)) break;
      }
    }
  }

  #start(request: PictureRequest, order: number) {
    const { document, page, scale } = request;
    const version = document.contentVersion;
    const index = document.pages.peek().findIndex(({ look }) => look === page.look);
    if (version === undefined || index < 0) return false;
    const picture = new Image();
    picture.src = window.orvan.pageImageUrl(document.id, index, scale, version);
    this.#running.set(request, order);
    picture.decode().then(
      () => this.#end(request, version, picture),
      () => this.#end(request, version),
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
