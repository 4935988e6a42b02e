import type { OpenDocument, Page } from '../documents/open-document';

export interface PictureRequest {
  document: OpenDocument;
  page: Page;
  /** Pixels for one point. */
  scale: number;
  /** Asked when the surface has moved on. */
  isWanted(): boolean;
  accept(picture: HTMLImageElement): void;
  fail(): void;
}

/** Gives the picture that a surface needs most right now, if it needs any. */
export type PictureSource = () => PictureRequest | undefined;

interface Running {
  request: PictureRequest;
  picture: HTMLImageElement;
}

/**
 * Loads pictures of pages, a few at a time. Nothing is queued: whenever a place is free, the
 * sources are asked anew, in order. So what has scrolled away is never asked for, and the engine,
 * which draws one page after another, is soon free for what is on the screen.
 */
export class PictureLoader {
  #sources: { next: PictureSource; order: number }[] = [];
  #running = new Set<Running>();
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
      this.#dropUnwanted();
      this.#fill();
    });
  }

  isLoading(page: Page, scale: number) {
    for (const { request } of this.#running)
      if (request.page.look === page.look && request.scale === scale) return true;
    return false;
  }

  #dropUnwanted() {
    for (const running of this.#running) {
      if (running.request.isWanted()) continue;
      this.#running.delete(running);
      running.picture.removeAttribute('src');
    }
  }

  #fill() {
    for (const { next } of this.#sources) {
      while (this.#running.size < this.atOnce) {
        const request = next();
        if (!request || !this.#start(request)) break;
      }
    }
  }

  #start(request: PictureRequest) {
    const { document, page, scale } = request;
    const version = document.contentVersion;
    const index = document.pages.peek().findIndex(({ look }) => look === page.look);
    if (version === undefined || index < 0) return false;
    const picture = new Image();
    picture.src = window.orvan.pageImageUrl(document.id, index, scale, version);
    const running = { request, picture };
    this.#running.add(running);
    picture.decode().then(
      () => this.#end(running, version, true),
      () => this.#end(running, version, false),
    );
    return true;
  }

  #end(running: Running, version: number, isLoaded: boolean) {
    if (!this.#running.delete(running)) return;
    const { request, picture } = running;
    // A picture drawn while the document changed may show either state: it is asked for again.
    if (request.document.contentVersion === version) {
      if (isLoaded) request.accept(picture);
      else request.fail();
    }
    this.wake();
  }
}
