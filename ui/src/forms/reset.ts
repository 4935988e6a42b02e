import type { OpenDocument } from '../documents/open-document';
import { confirm } from '../widgets/confirm';
import type { PlacedField } from './fields';
import { fillingOf } from './filling';
import { text } from './texts';

/** By a button of the form, which may be for some of its fields only. */
export async function askToReset(document: OpenDocument, button?: PlacedField) {
  const question = text().resetQuestion(document.name, button !== undefined);
  if (await confirm(question, text().reset)) await fillingOf(document).reset(button);
}
