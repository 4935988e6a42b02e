import type { ComponentType } from 'preact';
import type { OpenDocument } from '../documents/open-document';
import type { IconName } from '../widgets/icon';

interface ToolBase {
  /** Also the `data-testid` of its button, after "tool-". */
  name: string;
  title: () => string;
  icon: IconName;
  /** Place among the tools, ascending. */
  order: number;
}

/** Stands beside the document while it is in use. */
export interface PanelTool extends ToolBase {
  loadPanel: () => Promise<ComponentType<{ document: OpenDocument }>>;
}

/** Does one job in a dialog, for the open document or, where it can, without one. */
export interface DialogTool extends ToolBase {
  worksWithoutDocument: boolean;
  open: (document: OpenDocument | undefined) => Promise<unknown>;
}

export type Tool = PanelTool | DialogTool;

/** Every folder here with a file `tool.ts` is a tool: its default export describes it. */
const modules = import.meta.glob<Tool>('./*/tool.ts', { eager: true, import: 'default' });

export const tools = Object.values(modules).sort((a, b) => a.order - b.order);
