import { type Signal, signal } from '@preact/signals';
import type { Progress } from '../bridge/command';
import type { OpenDocument } from '../documents/open-document';
import { texts } from '../language/language';
import { Button } from './button';

const text = texts({});

/** Long work that a dialog has begun. */
interface Task {
  title: string;
  progress: Signal<Progress | undefined>;
  /** Whether its dialog has stepped aside. */
  isHidden: Signal<boolean>;
  cancel?: () => void;
  /** Changes this document, so that closing it would lose the work. */
  document?: OpenDocument;
}

export const tasks = signal<readonly Task[]>([]);

/** Answers the function to call when the work has ended. */
export function beginTask(task: Task) {
  tasks.value = [...tasks.value, task];
  return () => {
    tasks.value = tasks.value.filter((other) => other !== task);
  };
}

/** Keys are kept back meanwhile, so that they find the place that they are meant for. */
export function keepKeysUntil(document: OpenDocument, opened: Promise<unknown>) {
  // Long work, such as recognition, lets nothing be written until it has ended.
  if (!tasks.peek().some((task) => task.document === document)) keysWaitFor(opened);
  return opened;
}

/** The tasks that go on in the background, each with the way back to its dialog. */
export function BackgroundTasks() {
  return tasks.value
    .filter(({ isHidden }) => isHidden.value)
    .map(({ title, progress, isHidden, cancel }, index) => (
      <div key={index} class="notice task in-row" role="status">
        <p>{title}</p>
        <progress aria-label={title} value={progress.value?.done} max={progress.value?.total} />
        <Button onClick={() => (isHidden.value = false)}>{text().show}</Button>
        {cancel && <Button onClick={cancel}>{text().cancel}</Button>}
      </div>
    ));
}
