import { activeDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { type Tool, tools } from '../tools/tool';
import { attempt, refuse } from '../widgets/notices';
import { isPagesPanelLarge, openToolPanel } from './places';

/** Why the tool cannot be used now; nothing if it can. */
export function whyOff(tool: Tool, document: OpenDocument | undefined) {
  return document && tool.whyOff?.(document);
}

/** Whether it has something to work on. If it is off all the same, using it tells why. */
export function canUse(tool: Tool) {
  return activeDocument.value !== undefined || ('open' in tool && tool.worksWithoutDocument === true);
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
  const reason = whyOff(tool, activeDocument.value);
  if (reason) return refuse(reason);
  if ('open' in tool) return void attempt(tool, () => tool.open(activeDocument.value));
  // Panels work on what the viewer shows.
  isPagesPanelLarge.value = false;
  openToolPanel.value = name;
}
