import { effect, signal } from '@preact/signals';
import { failureText, isFailure } from '../bridge/failure-text';
import { activeDocument, documents } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { texts } from '../language/language';
import { Button } from './button';
import { Icon } from './icon';
import { BackgroundTasks } from './tasks';

const text = texts({
  dismiss: ['Dismiss', 'Skloni'],
});

interface NoticeAction {
  label: string;
  run: () => unknown;
}

interface Notice {
  number: number;
  /** Shown in the document's tab only; without one, in all of them. */
  document?: OpenDocument;
}

interface News extends Notice {
  text: string;
  isRefusal: boolean;
  actions: NoticeAction[];
}

export interface FailureNotice extends Notice {
  failure: unknown;
  about: unknown;
  since: number;
}

/** A failure that names its file or page, and the ways out of it. */
export class FileFailure extends Error {
  constructor(
    message: string,
    /** What has failed: see `withdrawFailure`. */
    readonly about: unknown,
    readonly nextSteps: NoticeAction[] = [],
    /** Whether it concerns the window and not the tab that happens to be open. */
    readonly isForAllTabs = false,
  ) {
    super(message);
  }
}

const news = signal<readonly News[]>([]);
const failures = signal<readonly FailureNotice[]>([]);
let lastNumber = 0;
const readingTime = 8000;
const mostShown = 3;

const isInTab = ({ document }: Notice) => !document || document === activeDocument.value;
const isOfClosedTab = ({ document }: Notice) => document && !documents.value.includes(document);

/** Says that something is done; goes by itself. */
export const notify = (message: string, ...actions: NoticeAction[]) => tell(message, false, actions);

/** Says why something cannot be done, where nothing went wrong. */
export const refuse = (reason: string) => tell(reason, true);

/** Says what has come of a change that people may not have meant. */
export const warn = (message: string) => tell(message, true);

function tell(message: string, isRefusal: boolean, actions: NoticeAction[] = []) {
  const notice = { number: ++lastNumber, document: activeDocument.value, text: message, isRefusal, actions };
  // The same message again replaces itself.
  const others = news.value.filter((other) => other.text !== message);
  news.value = [...others, notice].slice(-mostShown);
  setTimeout(() => dismissNews(notice.number), readingTime);
}

/** What was said does not hold any more. */
export function withdrawNews(message: string) {
  news.value = news.value.filter((notice) => notice.text !== message);
}

function dismissNews(number: number) {
  news.value = news.value.filter((notice) => notice.number !== number);
}

/** Says what went wrong. It stays until it is put away, or `about` has succeeded after all. */
export function notifyFailure(failure: unknown, about?: unknown, document = activeDocument.value) {
  // Nobody waits any more for what was still being read of a document that has been closed.
  if (about === undefined && isFailure(failure, 'DocumentNotFound')) return;
  // Nothing went wrong, and what is signed says so in its own line, with the way out.
  if (isFailure(failure, 'SignedDocumentReadOnly', 'ForbiddenByOwner')) return refuse(failureText(failure));
  const known = failure instanceof FileFailure ? failure : undefined;
  const notice = {
    number: ++lastNumber,
    document: known?.isForAllTabs ? undefined : document,
    failure,
    about: known?.about ?? about,
    since: Date.now(),
  };
  const others = failures.value.filter(
    (other) => !isOfClosedTab(other) && failureText(other.failure) !== failureText(failure),
  );
  failures.value = [...others, notice];
}

export function dismissFailure(number: number) {
  failures.value = failures.value.filter((notice) => notice.number !== number);
}

/** What failed before has succeeded now. */
export function withdrawFailure(about: unknown, document = activeDocument.value) {
  failures.value = failures.value.filter(
    (notice) => notice.about !== about || (notice.document && notice.document !== document),
  );
}

const seenDocuments = new WeakSet<OpenDocument>();

/**
 * A file that could not be opened belongs to no tab: the news of it goes when people turn to another
 * one. Not if it is younger than this, in milliseconds, nor if it had no room yet.
 */
export function leaveFailuresBehind(age: number) {
  const shown = failures.peek().filter((notice) => !notice.document).slice(-mostShown);
  const past = shown.filter(({ since }) => Date.now() - since > age);
  failures.value = failures.peek().filter((notice) => !past.includes(notice));
}

// A document that has just opened came by itself: the others of a long row of files must not take the
// news away.
effect(() => {
  const document = activeDocument.value;
  if (document && !seenDocuments.has(document)) return void seenDocuments.add(document);
  leaveFailuresBehind(readingTime);
});

/** Does what the user asked for and says so if it fails. Answers whether it has succeeded. */
export async function attempt(about: unknown, work: () => unknown, document = activeDocument.value) {
  try {
    await work();
    withdrawFailure(about, document);
    return true;
  } catch (failure) {
    notifyFailure(failure, about, document);
    return false;
  }
}

/** Those to be shown now: see `workspace/failure-lines.tsx`. */
export function shownFailures() {
  return failures.value.filter(isInTab).slice(-mostShown);
}

export function Notices() {
  return (
    <div class="notices in-column" aria-live="polite">
      <BackgroundTasks />
      {news.value.filter(isInTab).map((notice) => (
        <div key={notice.number} class={`notice in-row ${notice.isRefusal ? 'refusal' : ''}`} role="status" data-testid="notice">
          <Icon name={notice.isRefusal ? 'info' : 'check'} />
          <p>{notice.text}</p>
          {notice.actions.map(({ label, run }) => (
            <Button key={label} onClick={() => void run()}>
              {label}
            </Button>
          ))}
          <Button icon="close" title={text().dismiss} onClick={() => dismissNews(notice.number)} />
        </div>
      ))}
    </div>
  );
}
