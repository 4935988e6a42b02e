import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { cancelWebCapture, captureWebPage } from '../../bridge/create';
import { documentProperties } from '../../bridge/documents';
import { chooseFiles } from '../../files/file-dialogs';
import { Button } from '../../widgets/button';
import { TextField } from '../../widgets/field';
import { attempt } from '../../widgets/notices';
import type { Source } from './source';
import { text } from './texts';

export function useWebPage(): Source {
  const address = useSignal('');

  async function chooseFile() {
    const filters = [{ name: text().htmlFiles, extensions: ['html', 'htm', 'xhtml'] }];
    const [path] = await chooseFiles({ filters });
    if (path) address.value = addressOfFile(path);
  }

  return {
    content: (
      <ReadyToType>
        <TextField
          label={text().address}
          hint={text().addressHint}
          placeholder="https://"
          value={address.value}
          testId="create-address"
          onInput={(value) => (address.value = value)}
        />
        <Button kind="outlined" icon="folder" onClick={() => void attempt(address, chooseFile)}>
          {text().htmlFile}
        </Button>
      </ReadyToType>
    ),
    canConfirm: address.value.trim() !== '',
    canCancel: true,
    async create(cancelled) {
      const cancel = () => void cancelWebCapture();
      cancelled.addEventListener('abort', cancel);
      try {
        const path = await captureWebPage(address.value);
        return path === null ? undefined : { path, name: await titleOf(path, address.value) };
      } finally {
        cancelled.removeEventListener('abort', cancel);
      }
    },
  };
}

function ReadyToType({ children }: { children: preact.ComponentChildren }) {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => element.current!.querySelector('input')!.focus(), []);
  return (
    <div class="create-web" ref={element}>
      {children}
    </div>
  );
}

/** A name may hold what means something else in an address. */
function addressOfFile(path: string) {
  return `file://${path.split('/').map(encodeURIComponent).join('/')}`;
}

async function titleOf(path: string, address: string) {
  // A protected file tells its title only once it is open.
  const title = await documentProperties(path).then((known) => known.title, () => null);
  return title?.trim() || address.trim().replace(/^\w+:\/\/|[?#].*$|\/$/g, '');
}
