import { signal } from '@preact/signals';
import type { OpenDocument, Page } from '../documents/open-document';
import { type PageLayer, type PageView, layerKinds } from './layers';
import { type PageTool, isSilent } from './page-tool';
import type { Viewer } from './viewer';

interface ShownLayer {
  element: HTMLElement;
  above?: HTMLElement;
  end: (() => void) | void;
}

function newElement(kind: string) {
  const element = document.createElement('div');
  element.className = 'page-layer';
  element.dataset.layer = kind;
  return element;
}

/** The layers over one page, in their fixed order. */
export class LayerStack {
  #page;
  #index = signal(0);
  #drawn = signal<number | undefined>(undefined);
  #shown = new Map<PageLayer, ShownLayer>();
  #tool?: PageTool;

  constructor(
    private viewer: Viewer,
    private document: OpenDocument,
    page: Page,
    /** Cut off at the edges of the page. */
    private inside: HTMLElement,
    /** In the same place above all pages. */
    private above: HTMLElement,
  ) {
    this.#page = signal(page);
  }

  place(page: Page, index: number) {
    this.#page.value = page;
    this.#index.value = index;
  }

  pictureShows(look: number) {
    this.#drawn.value = look;
  }

  /** Answers whether there was anything to do. */
  show(layers: readonly PageLayer[], tool: PageTool) {
    const isSame = layers.length === this.#shown.size && layers.every((one) => this.#shown.has(one));
    if (isSame && tool === this.#tool) return false;
    this.#tool = tool;
    for (const layer of [...this.#shown.keys()]) if (!layers.includes(layer)) this.#remove(layer);
    for (const layer of layers) if (!this.#shown.has(layer)) this.#add(layer);
    for (const [layer, shown] of this.#shown) this.#setSilent(layer, shown);
    return true;
  }

  close() {
    for (const layer of [...this.#shown.keys()]) this.#remove(layer);
  }

  #add(layer: PageLayer) {
    const { kind } = layer;
    const element = newElement(kind);
    const shown: ShownLayer = { element, end: undefined };
    this.#shown.set(layer, shown);
    this.#insert(this.inside, element);
    const stack = this;
    const view: PageView = {
      viewer: this.viewer,
      document: this.document,
      page: this.#page,
      index: this.#index,
      drawn: this.#drawn,
      element,
      get above() {
        if (!shown.above) {
          stack.#insert(stack.above, (shown.above = newElement(kind)));
          stack.#setSilent(layer, shown);
        }
        return shown.above;
      },
    };
    shown.end = layer.show(view);
  }

  /** Behind all layers of the same kind and before those of the next. */
  #insert(parent: HTMLElement, element: HTMLElement) {
    const rank = (one: Element) => layerKinds.indexOf((one as HTMLElement).dataset.layer as never);
    const next = [...parent.children].find((other) => rank(other) > rank(element));
    parent.insertBefore(element, next ?? null);
  }

  #remove(layer: PageLayer) {
    const shown = this.#shown.get(layer)!;
    this.#shown.delete(layer);
    shown.end?.();
    shown.element.remove();
    shown.above?.remove();
  }

  #setSilent({ kind }: PageLayer, { element, above }: ShownLayer) {
    const silent = isSilent(kind, this.#tool!);
    for (const part of [element, above]) {
      if (!part) continue;
      part.classList.toggle('silent', silent);
      // Text can always be read aloud.
      part.inert = silent && kind !== 'text';
      part.hidden = this.#tool!.hides?.includes(kind) ?? false;
    }
  }
}
