import { combinationOf, focusOf, keepsKeys, modifiers } from '../actions/keys';
import { canBringBack, steps } from '../actions/typing-steps';
import { notifyFailure } from '../widgets/notices';
import type { FieldBox } from './field-box';

/**
 * Keys that are meant for the program and not for the field. Whatever they do, it is to find the
 * value in the document. Answers whether the key is dealt with.
 */
export function handleProgramKeys(box: FieldBox, event: KeyboardEvent) {
  const keys = combinationOf(event);
  const { filling, key } = box;
  if (event.defaultPrevented || modifiers.includes(event.key)) return true;
  const step = steps[keys];
  if (step) {
    // As long as there are letters to take back, or to bring back, they come first.
    if (filling.typed(key)?.kind === 'text' || (step === 'redo' && canBringBack())) return true;
    event.preventDefault();
    filling.goBack(key, step).catch(notifyFailure);
    return true;
  }
  if (keys !== 'escape' && !keepsKeys(focusOf(event.target), keys)) void filling.leave(key);
  return false;
}
