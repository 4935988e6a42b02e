import { useSignal } from '@preact/signals';
import { discardTemporaryFile } from '../../bridge/create';
import { openNewDocument } from '../../files/opening';
import { Button } from '../../widgets/button';
import { showDialog } from '../../widgets/dialog';
import type { IconName } from '../../widgets/icon';
import { TaskDialog } from '../../widgets/task-dialog';
import { useBlankPage } from './blank-page';
import { useClipboard } from './clipboard';
import { usePicture } from './picture';
import { useScanner } from './scanner';
import { useScreenshot } from './screenshot';
import type { Source } from './source';
import { text } from './texts';
import { useWebPage } from './web-page';
import './create.css';

const sourceNames = ['blank', 'picture', 'clipboard', 'screenshot', 'web', 'scanner'] as const;

const icons: Record<(typeof sourceNames)[number], IconName> = {
  blank: 'blankPage',
  picture: 'picture',
  clipboard: 'M6 4H4v13.5h12V4h-2M7 2.5h6v3H7zM7 9.5h6M7 13h4',
  screenshot: 'M2.5 6.5v-4h4M13.5 2.5h4v4M17.5 13.5v4h-4M6.5 17.5h-4v-4M6 6.5h8v7H6z',
  web: 'M10 2.5a7.5 7.5 0 1 0 .01 0zM2.5 10h15M10 2.5c-5 4-5 11 0 15 5-4 5-11 0-15',
  scanner: 'M2.5 11h15v5.5h-15zM3 11l12.5-7M5.5 13.8h.01M8.5 13.8h6',
};

export function showCreateDialog() {
  return showDialog<void>((close) => <CreateDialog close={close} />);
}

function CreateDialog({ close }: { close: () => void }) {
  const chosen = useSignal<(typeof sourceNames)[number]>('blank');
  const sources: Record<(typeof sourceNames)[number], Source> = {
    blank: useBlankPage(),
    picture: usePicture(() => (chosen.value = 'picture'), close),
    clipboard: useClipboard(chosen.value === 'clipboard'),
    screenshot: useScreenshot(),
    web: useWebPage(),
    scanner: useScanner(chosen.value === 'scanner'),
  };
  const { content, create, confirm = text().create, ...abilities } = sources[chosen.value];

  async function run(_: unknown, cancelled: AbortSignal, isInBackground: () => boolean) {
    const file = await create(cancelled);
    if (!file) return false;
    if (!cancelled.aborted)
      return openNewDocument(file.path, file.name, file.folder, isInBackground());
    await discardTemporaryFile({ path: file.path });
    return false;
  }

  return (
    <TaskDialog
      title={text().title}
      size="large"
      subject={chosen.value}
      confirm={confirm}
      {...abilities}
      run={run}
      close={close}
    >
      <div class="create">
        <div
          class="create-sources in-column"
          role="group"
          aria-label={text().from}
          onKeyDown={createWithEnter}
        >
          {sourceNames.map((name) => (
            <Button
              key={name}
              icon={icons[name]}
              pressed={name === chosen.value}
              testId={`create-${name}`}
              onClick={() => (chosen.value = name)}
            >
              {text()[name]}
            </Button>
          ))}
        </div>
        <div class="create-content in-column" key={chosen.value}>
          {content}
        </div>
      </div>
    </TaskDialog>
  );
}

/** On the source that is chosen already; on another, Enter chooses it. */
function createWithEnter(event: KeyboardEvent) {
  const button = event.target as HTMLButtonElement;
  if (event.key !== 'Enter' || button.ariaPressed !== 'true') return;
  event.preventDefault();
  if (!event.repeat) button.form?.requestSubmit();
}
