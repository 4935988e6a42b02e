import { expect, it } from 'vitest';
import type { CommentItem } from '../bridge/comments';
import { looksOf, unawareOf } from './signed-comments';

const item = (contents: string, annotIndex: number) =>
  ({ id: `p0i${annotIndex}`, page: 0, annotIndex, author: 'Ana', contents }) as CommentItem;

it('tells what was signed from what others have written in the signer’s name', () => {
  const question = item('For EUR 500?', 0);
  const answer = item('Yes', 1);
  const signed = [{ signer: 'Ana', looks: looksOf([{ root: question, replies: [answer], resolved: false }]) }];

  // Others that come before them change their places in the file.
  const moved = item('For EUR 500?', 4);
  const forged = item('For EUR 900?', 3);
  const thread = { root: moved, replies: [forged], resolved: false };
  expect(unawareOf(thread, moved, signed)).toEqual([]);
  expect(unawareOf(thread, forged, signed)).toEqual(['Ana']);
  expect(unawareOf({ ...thread, resolved: true }, moved, signed)).toEqual(['Ana']);
  // The same answer to another question
  const other = { root: forged, replies: [answer], resolved: false };
  expect(unawareOf(other, answer, signed)).toEqual(['Ana']);
});
