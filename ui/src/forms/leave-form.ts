import { focusOf, modifiers } from '../actions/keys';
import { focusNextPart } from '../workspace/parts';

const isWriting = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  !ctrlKey && !altKey && !metaKey && (key.length === 1 || /^(Dead|Process|Compose)$/.test(key));

/**
 * Behind the last field, Tab leads to the next part of the window. Who looks at a paper and not at the
 * screen types on there: these words are for no field, and are not to press buttons or begin tools.
 */
export function leaveForm() {
  const start = document.activeElement;
  do focusNextPart(1);
  while (focusOf(document.activeElement) === 'text' && document.activeElement !== start);

  const end = new AbortController();
  let hasWritten = false;
  const pressed = (event: KeyboardEvent) => {
    if (modifiers.includes(event.key)) return;
    const isTab = event.code === 'Tab' && !event.ctrlKey && !event.altKey;
    const isInField = !isTab && focusOf(document.activeElement) === 'text';
    // A first blank or Enter is meant for the button that has the focus.
    const isLost = hasWritten
      ? isWriting(event) || ['Enter', 'Backspace', 'Delete'].includes(event.key)
      : isWriting(event) && event.key !== ' ';
    if (isTab) hasWritten = false;
    else if (isInField || !isLost) end.abort();
    else {
      hasWritten = true;
      event.preventDefault();
      event.stopPropagation();
    }
  };
  addEventListener('keydown', pressed, { capture: true, signal: end.signal });
  addEventListener('pointerdown', () => end.abort(), { capture: true, signal: end.signal });
}
