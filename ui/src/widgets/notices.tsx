import { signal } from '@preact/signals';
import { failureText } from '../bridge/failure-text';
import { texts } from '../language/language';
import { testIds } from '../test-ids';
import { Button } from './button';
import { Icon } from './icon';
import { BackgroundTasks } from './tasks';

const text = texts({ dismiss: 'Dismiss' }, { dismiss: 'Skloni' });

interface Notice {
  number: number;
  text: () => string;
  isFailure: boolean;
  actions: NoticeAction[];
}

export interface NoticeAction {
  label: string;
  run: () => void;
}

const notices = signal<readonly Notice[]>([]);
let lastNumber = 0;
const readingTime = 8000;

function add(notice: Omit<Notice, 'number'>) {
  const number = ++lastNumber;
  // The same message again replaces itself.
  const others = notices.value.filter((other) => other.text() !== notice.text());
  notices.value = [...others, { ...notice, number }].slice(-3);
  return number;
}

function remove(number: number) {
  notices.value = notices.value.filter((notice) => notice.number !== number);
}

/** Says that something is done; goes by itself. */
export function notify(message: string, ...actions: NoticeAction[]) {
  const number = add({ text: () => message, isFailure: false, actions });
  setTimeout(() => remove(number), readingTime);
}

/** Says what went wrong; stays until it is put away. */
export function notifyFailure(failure: unknown) {
  add({ text: () => failureText(failure), isFailure: true, actions: [] });
}

export function Notices() {
  return (
    <div class="notices" aria-live="polite">
      <BackgroundTasks />
      {notices.value.map((notice) => (
        <div
          key={notice.number}
          class={notice.isFailure ? 'notice failed' : 'notice'}
          role={notice.isFailure ? 'alert' : 'status'}
          data-testid={testIds.notice}
        >
          <Icon name={notice.isFailure ? 'warning' : 'check'} />
          <p>{notice.text()}</p>
          {notice.actions.map(({ label, run }) => (
            <Button key={label} onClick={run}>
              {label}
            </Button>
          ))}
          <Button
            icon="close"
            title={text().dismiss}
            testId={testIds.noticeClose}
            onClick={() => remove(notice.number)}
          />
        </div>
      ))}
    </div>
  );
}
