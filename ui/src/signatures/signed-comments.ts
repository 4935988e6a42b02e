import { effect, signal } from '@preact/signals';
import { type CommentItem, type CommentThread, listSignedMarkup } from '../bridge/comments';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure } from '../widgets/notices';
import { checkOf } from './checking';
import { isSound, worstFinding } from './judgement';
import { lastOfEach, nameOf } from './later';
import { isSigned } from './signed';
import { text } from './texts';

/** Its place in the file may change, but nothing that people read, nor what it answers. */
function lookOf({ root, resolved }: CommentThread, item: CommentItem) {
  const look = (one: CommentItem) => ({ ...one, id: undefined, annotIndex: undefined });
  return JSON.stringify(item === root ? [look(root), resolved] : [look(root), look(item)]);
}

export const looksOf = (threads: readonly CommentThread[]) =>
  new Set(threads.flatMap((thread) => [thread.root, ...thread.replies].map((item) => lookOf(thread, item))));

interface SignedComments {
  signer: string;
  looks: ReadonlySet<string>;
}

/** Those of them who have not signed the comment as it stands there now. */
export const unawareOf = (thread: CommentThread, item: CommentItem, signed: readonly SignedComments[]) =>
  signed.filter(({ looks }) => !looks.has(lookOf(thread, item))).map(({ signer }) => signer);

const signedCommentsOf = ofDocument((document) => {
  const answer = signal<readonly SignedComments[]>([]);
  effect(() => {
    const reports = checkOf(document).reports.value;
    if (!reports || !isSound(worstFinding(reports))) return;
    const reading = lastOfEach(reports).map(async (report) => {
      const signer = nameOf(report, reports);
      const { threads } = await listSignedMarkup(document.id, { signedLength: report.signedLength });
      return { signer, looks: looksOf(threads) };
    });
    Promise.all(reading).then((signed) => (answer.value = signed), notifyFailure);
  });
  return answer;
});

/** Comments can bear any name, also that of a signer; empty where everybody has signed this one. */
export function whoHasNotSigned(document: OpenDocument, thread: CommentThread, item: CommentItem) {
  const names = isSigned(document) ? unawareOf(thread, item, signedCommentsOf(document).value) : [];
  return names.length > 0 ? text().notSigned(text().few(names)) : '';
}
