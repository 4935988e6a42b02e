import { effect } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { LayerStack } from './layer-stack';
import { pageLayers } from './layers';
import { activeTool, clearSelection } from './page-tool';
import type { PageTile } from './page-tile';
import type { Cover, Viewer } from './viewer';

/** The layers over all pages that are near the screen. */
export class ShownLayers implements Cover {
  #stacks = new Map<PageTile, LayerStack>();
  #next = 0;
  #stopWatching: () => void;

  constructor(
    private viewer: Viewer,
    private document: OpenDocument,
  ) {
    this.#stopWatching = effect(() => this.show(pageLayers.value, activeTool.value));
  }

  /**
   * Never while scrolling: what lies over the pages on the screen comes when the view is at rest,
   * and over the others one page after the other, as long as it stays so.
   */
  show(layers = pageLayers.peek(), tool = activeTool.peek()) {
    this.wait();
    for (const tile of this.viewer.tilesInSight) this.#stackOver(tile).show(layers, tool);
    const showNext = () => {
      for (const tile of this.viewer.tiles) {
        if (!this.#stackOver(tile).show(layers, tool)) continue;
        this.#next = window.setTimeout(showNext);
        return;
      }
    };
    this.#next = window.setTimeout(showNext);
  }

  wait() {
    clearTimeout(this.#next);
  }

  leave(tile: PageTile) {
    this.#stacks.get(tile)?.close();
    this.#stacks.delete(tile);
  }

  close() {
    this.#stopWatching();
    this.wait();
    clearSelection();
    for (const tile of [...this.#stacks.keys()]) this.leave(tile);
  }

  #stackOver(tile: PageTile) {
    let stack = this.#stacks.get(tile);
    if (!stack) this.#stacks.set(tile, (stack = new LayerStack(this.viewer, this.document, tile)));
    return stack;
  }
}
