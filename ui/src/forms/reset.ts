import type { OpenDocument } from '../documents/open-document';
import { confirm } from '../widgets/confirm';
import { fillingOf } from './filling';
import { text } from './texts';

export async function askToReset(document: OpenDocument) {
  if (await confirm(text().resetQuestion, text().reset)) await fillingOf(document).reset();
}
