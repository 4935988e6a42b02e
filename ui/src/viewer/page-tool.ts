import { computed, signal } from '@preact/signals';
import { type LayerKind, type PageCommands, type PageLayer, addPageLayer, layerKinds, pageLayers } from './layers';
import type { PagePoint } from './places';

/** Owns the pointer on the pages while it is active. */
export interface PageTool extends PageCommands {
  /** Over pages; things in layers may have one of their own. */
  cursor?: string;
  /**
   * Layers whose things answer to pointer and Tab key meanwhile; those of the others are silent.
   * Without this, it is the layer "tool" alone.
   */
  answers?: readonly LayerKind[];
  /** What it shows on the pages until it is stopped. */
  layer?: PageLayer;
  /** Layers that are not to be seen meanwhile: this tool shows their things itself. */
  hides?: readonly LayerKind[];
  /**
   * The main button was pressed on or beside a page, and nothing has taken it: things in layers do,
   * text only if it calls `preventDefault`. See `followOnPages` for what comes next.
   */
  press?(point: PagePoint, event: PointerEvent): void;
  /** For those who use no pointer: Enter does this in the middle of what is seen. */
  place?(middle: PagePoint): unknown;
  /** Escape or another tool has ended this one. */
  ended?(): void;
}

/** With it the topmost thing answers: mark, field, annotation, text. Beside them all, it deselects. */
export const pointer: PageTool = { answers: layerKinds, press: () => clearSelection() };

const current = signal(pointer);
export const activeTool = computed(() => current.value);

/** How the tool was taken up. A letter may have been typed by mistake: then Enter places nothing. */
export type TakenBy = 'button' | 'letter';
let takenBy: TakenBy = 'letter';

export const canPlace = () => takenBy === 'button' && current.value.place !== undefined;

/** Makes the tool the active one. Answers how to stop it and go back to the pointer. */
export function startPageTool(tool: PageTool, by: TakenBy = 'letter') {
  takenBy = by;
  const removeLayer = tool.layer && addPageLayer(tool.layer);
  const former = current.peek();
  if (former !== tool) {
    clearSelection();
    current.value = tool;
    former.ended?.();
  }
  return () => {
    removeLayer?.();
    if (current.peek() !== tool) return;
    clearSelection();
    current.value = pointer;
  };
}

export function isSilent(kind: LayerKind, tool: PageTool) {
  return !(tool.answers ?? ['tool']).includes(kind);
}

/** From the top. */
export const answeringLayers = (tool: PageTool) =>
  pageLayers.value
    .filter(({ kind }) => !isSilent(kind, tool))
    .toSorted((a, b) => layerKinds.indexOf(b.kind) - layerKinds.indexOf(a.kind));

/** What is selected on the pages, of whatever kind: text, or annotations, or fields... */
export interface PageSelection extends PageCommands {
  /** Something else was selected, or Escape pressed. */
  clear(): void;
}

const selected = signal<PageSelection | undefined>(undefined);
export const pageSelection = computed(() => selected.value);

/** There is one selection at a time: the former one is cleared. */
export function select(selection: PageSelection) {
  if (selected.peek() !== selection) clearSelection();
  selected.value = selection;
}

export function clearSelection() {
  const former = selected.peek();
  selected.value = undefined;
  former?.clear();
}

/**
 * Escape, pressed where nothing on the page has use for it: ends the selection, or else the tool.
 * Answers false when there was nothing to end.
 */
export function endOneThing() {
  if (selected.peek()) clearSelection();
  else if (current.peek() !== pointer) startPageTool(pointer);
  else return false;
  return true;
}

/** Whoever can carry the command out now; none when it has nothing to act on. */
export function pageCommand<Name extends keyof PageCommands>(name: Name): PageCommands[Name] {
  const tool = current.value;
  const owners = [selected.value, tool, ...answeringLayers(tool).map(({ commands }) => commands)];
  const owner = owners.find((one) => one?.[name]);
  return owner?.[name]?.bind(owner) as PageCommands[Name];
}
