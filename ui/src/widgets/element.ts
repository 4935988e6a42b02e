/** One that Preact does not draw. */
export function newElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
): HTMLElementTagNameMap[Tag] {
  return Object.assign(document.createElement(tag), properties);
}

export const newCanvas = (width: number, height: number) => newElement('canvas', { width, height });

/** Answers how to stop. */
export function listen<Name extends keyof HTMLElementEventMap>(
  target: EventTarget,
  name: Name,
  callback: (event: HTMLElementEventMap[Name]) => void,
  options?: AddEventListenerOptions,
) {
  const listener = callback as EventListener;
  target.addEventListener(name, listener, options);
  return () => target.removeEventListener(name, listener, options);
}
