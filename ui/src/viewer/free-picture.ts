/**
 * Gives back the memory of a picture that is not shown any more. Left to itself, the web view would
 * keep the pixels until it next looks for unused objects, many pages later.
 */
export function freePicture(element: Element | null | undefined) {
  if (element instanceof HTMLImageElement) element.removeAttribute('src');
  if (element instanceof HTMLCanvasElement) element.width = element.height = 0;
}
