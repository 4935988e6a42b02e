import type { OpenDocument } from '../../documents/open-document';
import { lastChoices } from '../../widgets/last-choices';
import { showTool } from '../../workspace/use-tool';
import { classOf } from './page-classes';
import { recognitionIn } from './recognition';

/** Files that were asked about. Only so many are remembered. */
const mostRemembered = 300;
const { choices, change } = lastChoices<{ paths: readonly string[] }>('scans-asked-about', () => ({
  paths: [],
}));

/** So many pages are looked at, all through the document: a cover may be a picture in any book. */
const mostLookedAt = 9;

async function isScan(document: OpenDocument) {
  const pages = document.pages.peek();
  const count = Math.min(pages.length, mostLookedAt);
  let scans = 0;
  let others = 0;
  for (let index = 0; index < count; index++) {
    const found = await classOf(document, pages[Math.floor((index * pages.length) / count)]!);
    if (found === 'imageOnly') scans++;
    else if (found !== 'empty') others++;
  }
  return scans > others;
}

/** Offers to recognise the text if this page is a scan without any, as most others are. */
export async function lookForScan(document: OpenDocument, index: number) {
  const page = document.pages.peek()[index];
  const { isOffered } = recognitionIn(document);
  const isAnswered = () => choices.peek().paths.includes(document.openedFrom);
  if (!page || isOffered.peek() || isAnswered()) return;
  if ((await classOf(document, page)) !== 'imageOnly' || !(await isScan(document))) return;
  isOffered.value = !isAnswered();
}

/** Nobody is asked twice about the same document. */
export function answerOffer(document: OpenDocument) {
  recognitionIn(document).isOffered.value = false;
  const others = choices.peek().paths.filter((path) => path !== document.openedFrom);
  change({ paths: [...others, document.openedFrom].slice(-mostRemembered) });
}

export function takeOffer(document: OpenDocument) {
  answerOffer(document);
  showTool('recognize-text');
}
