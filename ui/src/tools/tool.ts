import type { ComponentType } from 'preact';
import type { Action, Shortcut } from '../actions/action';
import type { OpenDocument } from '../documents/open-document';
import type { PageLayer } from '../viewer/layers';
import type { IconName } from '../widgets/icon';

// What a folder adds to the window. It says so in its file `tool.ts`, and nothing else needs to
// know the folder: each named export of `ToolModule` below has its place.
//
//   export default { name: 'redact', place: 'protect', ... } satisfies PanelTool;
//   export const line = { order: 40, load: ... } satisfies DocumentLine;
//
// These files are read when the program starts, so they hold little; panels and dialogs are loaded
// when they are first needed. This file imports nothing that runs: whatever shows a part of the
// window asks it for what the folders have added.

export interface ToolModule {
  /** A button among the tools at the right, or an entry of the menu. */
  default?: Tool;
  /** A tab at the left. */
  tab?: SideTab;
  /** A line above the document. */
  line?: DocumentLine;
  /** What lies over the pages of every document: see `viewer/layers.ts`. */
  layers?: LoadLayer[];
  /** Further keys than those that open the tool. */
  shortcuts?: Shortcut[];
  /** What the right button offers on pages while it is possible, such as for selected text. */
  pageActions?: PageAction[];
  /** Opens files of other kinds than PDF. */
  opener?: FileOpener;
  /** What can be done with selected pages, in the menus of their list. */
  pageCommands?: PageCommand[];
  /** A part of the preferences. */
  preferences?: Preferences;
}

/** What people want to do; one button each at the right edge. */
export const toolGroups = ['edit', 'comment', 'forms', 'sign', 'protect', 'convert'] as const;
export type ToolGroup = (typeof toolGroups)[number];

interface ToolBase {
  /** Also the `data-testid` of its button, after "tool-". */
  name: string;
  title: () => string;
  icon: IconName;
  /** "menu" is for jobs on whole files. */
  place: ToolGroup | 'menu';
  /** Place among its neighbours, ascending. */
  order: number;
  /** Such as "Ctrl+P"; never a letter alone, which people type. */
  keys?: string[];
  /** Has a button in the toolbar too. */
  isInToolbar?: boolean;
  /** Why it cannot be used on this document, if so; `whyNotChanged` is for what alters the file. */
  whyOff?: (document: OpenDocument) => string | undefined;
}

/** Stands beside the document while it is in use. */
export interface PanelTool extends ToolBase {
  loadPanel: LoadPanel;
}

/** Does one job in a dialog, for the open document or, where it can, without one. */
export interface DialogTool extends ToolBase {
  /** Then it stands on the start page too. */
  worksWithoutDocument?: boolean;
  open: (document: OpenDocument | undefined) => Promise<unknown>;
}

export type Tool = PanelTool | DialogTool;

type DocumentPart = ComponentType<{ document: OpenDocument }>;
type LoadPanel = () => Promise<DocumentPart>;

type LoadLayer = () => Promise<PageLayer>;

export interface SideTab {
  /** Also the `data-testid` of its button, after "side-". */
  name: string;
  title: () => string;
  icon: IconName;
  order: number;
  loadPanel: LoadPanel;
}

/**
 * Says what concerns the whole document, with a `StripLine`, or shows nothing as long as there is
 * nothing to say. Those with a low order stand on top.
 */
export interface DocumentLine {
  order: number;
  load: LoadPanel;
  /** Said above the overview of all pages as well: it tells whether what they show can be trusted. */
  isOverPages?: true;
}

export interface PageAction extends Action {
  /** Also the `data-testid` of its entry, after "page-". */
  name: string;
}

/** What can be done with pages. */
export interface PageCommand {
  name: string;
  label: () => string;
  icon: IconName;
  keys?: string;
  /** Which pages it works on: with none selected, on the one being read. */
  needs?: 'pages' | 'neighbours';
  /** As with tools. */
  whyOff?: (document: OpenDocument) => string | undefined;
  /** Gets the pages in ascending order. */
  run: (document: OpenDocument, selected: number[]) => unknown;
}

/** Its files are offered in the dialog for opening, and may be dropped on the window. */
export interface FileOpener {
  title: () => string;
  /** In lower case, without the dot. */
  extensions: string[];
  /** Gets all that were chosen together. */
  open: (paths: string[]) => Promise<unknown>;
}

export interface Preferences {
  order: number;
  load: () => Promise<ComponentType>;
}

let modules: readonly ToolModule[] = [];

/** Once, before the window is drawn: `all-tools.ts` does. */
export function addTools(found: readonly ToolModule[]) {
  modules = found;
}

/** What the folders export under this name. */
function all<Name extends keyof ToolModule>(name: Name) {
  const parts = modules.map((module) => module[name]);
  return parts.filter((part) => part !== undefined) as NonNullable<ToolModule[Name]>[];
}

const inOrder = <Item extends { order: number }>(items: Item[]) =>
  items.sort((a, b) => a.order - b.order);

export const tools = () => inOrder(all('default'));
export const toolsAt = (place: Tool['place']) => tools().filter((tool) => tool.place === place);
export const sideTabs = () => inOrder(all('tab'));
export const documentLines = () => inOrder(all('line'));
export const layerLoaders = () => all('layers').flat();
export const preferenceParts = () => inOrder(all('preferences'));
export const fileOpeners = () => all('opener');
export const toolPageCommands = () => all('pageCommands').flat();
export const pageActions = () => all('pageActions').flat();
export const toolShortcuts = () => all('shortcuts').flat();
