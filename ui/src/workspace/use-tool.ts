import { activeDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { type Tool, tools } from '../tools/tool';
import { notifyFailure } from '../widgets/notices';
import { isPagesPanelLarge, openToolPanel } from './places';

/** Why the tool cannot be used now; nothing if it can. */
export function whyOff(tool: Tool, document: OpenDocument | undefined) {
  return document && tool.whyOff?.(document);
}

export function canUse(tool: Tool) {
  const document = activeDocument.value;
  if (!document) return 'open' in tool && tool.worksWithoutDocument;
  return whyOff(tool, document) === undefined;
}

/** What a click on the tool does: a panel that is open closes. */
export function useTool(tool: Tool) {
  const isOpen = openToolPanel.value === tool.name;
  if (isOpen) openToolPanel.value = undefined;
  else showTool(tool.name);
}

/** Opens a tool from elsewhere, such as the signing from an empty signature field. */
export function showTool(name: string) {
  const tool = tools().find((other) => other.name === name);
  if (!tool || !canUse(tool)) return;
  if ('open' in tool) return void tool.open(activeDocument.value).catch(notifyFailure);
  // Panels work on what the viewer shows.
  isPagesPanelLarge.value = false;
  openToolPanel.value = name;
}
