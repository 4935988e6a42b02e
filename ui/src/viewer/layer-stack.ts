import type { OpenDocument } from '../documents/open-document';
import { newElement } from '../widgets/element';
import { type PageLayer, type PageView, layerKinds } from './layers';
import { type PageTool, isSilent } from './page-tool';
import type { PageTile } from './page-tile';
import type { Viewer } from './viewer';

interface ShownLayer {
  element: HTMLElement;
  above?: HTMLElement;
  ends: (() => void)[];
}

function newLayer(kind: string) {
  const element = newElement('div', { className: 'page-layer' });
  element.dataset.layer = kind;
  return element;
}

/** The layers over one page, in their fixed order. */
export class LayerStack {
  #shown = new Map<PageLayer, ShownLayer>();
  #tool?: PageTool;

  constructor(
    private viewer: Viewer,
    private document: OpenDocument,
    private tile: PageTile,
  ) {}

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
    const element = newLayer(kind);
    const shown: ShownLayer = { element, ends: [] };
    this.#shown.set(layer, shown);
    this.#insert(this.tile.element, element);
    const stack = this;
    const { page, index, drawn } = this.tile;
    const view: PageView = {
      viewer: this.viewer,
      document: this.document,
      page,
      index,
      drawn,
      element,
      get above() {
        if (!shown.above) {
          stack.#insert(stack.tile.above, (shown.above = newLayer(kind)));
          stack.#setSilent(layer, shown);
        }
        return shown.above;
      },
    };
    shown.ends = [layer.show(view) ?? []].flat();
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
    for (const end of shown.ends) end();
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
