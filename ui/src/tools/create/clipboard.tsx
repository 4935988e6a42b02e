import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { clipboardPicture, createPdfFromClipboard } from '../../bridge/create';
import { listen } from '../../widgets/element';
import type { Source } from './source';
import { text } from './texts';
import { Failure } from '../../widgets/failure';

export function useClipboard(isShown: boolean): Source {
  /** As a data address; null when there is none. */
  const picture = useSignal<string | null | undefined>(undefined);
  const failure = useSignal<unknown>(undefined);

  async function look() {
    try {
      picture.value = await clipboardPicture();
      failure.value = undefined;
    } catch (reason) {
      picture.value = undefined;
      failure.value = reason;
    }
  }

  useEffect(() => {
    if (!isShown) return;
    void look();
    // Something may have been copied elsewhere meanwhile.
    return listen(window, 'focus', () => void look());
  }, [isShown]);

  return {
    content: (
      <>
        {picture.value && <img class="page-image create-preview" src={picture.value} alt={text().copied} />}
        {picture.value === null && <p class="no-files create-empty quiet">{text().clipboardEmpty}</p>}
        <Failure reason={failure.value} />
      </>
    ),
    canConfirm: Boolean(picture.value),
    async create() {
      try {
        return { path: await createPdfFromClipboard(), name: text().copied };
      } catch (reason) {
        void look();
        throw reason;
      }
    },
  };
}
