import { useSignal } from '@preact/signals';
import type { ComponentChildren, RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { cancelWebCapture, captureWebPage } from '../../bridge/create';
import { documentProperties } from '../../bridge/documents';
import { baseName } from '../../documents/file-names';
import { chooseFiles } from '../../files/file-dialogs';
import { Button } from '../../widgets/button';
import { TextField, bind } from '../../widgets/field';
import { attempt } from '../../widgets/notices';
import type { Source } from './source';
import { text } from './texts';

export function useWebPage(): Source {
  const address = useSignal('');
  const place = useRef<HTMLDivElement>(null);

  async function chooseFile() {
    const filters = [{ name: text().htmlFiles, extensions: ['html', 'htm', 'xhtml'] }];
    const [path] = await chooseFiles({ filters });
    if (!path) return;
    address.value = path;
    focusField(place.current);
  }

  return {
    content: (
      <ReadyToType place={place}>
        <TextField
          label={text().address}
          hint={text().addressHint}
          placeholder="https://"
          {...bind(address)}
          testId="create-address"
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
        const asked = address.value.trim();
        const path = await captureWebPage({ url: asked.startsWith('/') ? addressOfFile(asked) : asked });
        return path === null ? undefined : { path, name: await titleOf(path, asked) };
      } finally {
        cancelled.removeEventListener('abort', cancel);
      }
    },
  };
}

const focusField = (place: HTMLElement | null) => place?.querySelector('input')?.focus();

function ReadyToType({ place, children }: {
  place: RefObject<HTMLDivElement | null>;
  children: ComponentChildren;
}) {
  useEffect(() => focusField(place.current), []);
  return (
    <div class="create-web in-column" ref={place}>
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
  const title = await documentProperties({ path }).then((known) => known.title, () => null);
  if (title?.trim()) return title;
  return address.startsWith('/') ? baseName(address) : address.replace(/^\w+:\/\/|[?#].*$|\/$/g, '');
}
