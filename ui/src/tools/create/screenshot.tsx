import { useSignal } from '@preact/signals';
import { captureScreenshot, createPdfFromPicture, discardTemporaryFile } from '../../bridge/create';
import { RadioField, bind } from '../../widgets/field';
import type { Source } from './source';
import { text } from './texts';

export function useScreenshot(): Source {
  const mode = useSignal<'selection' | 'window'>('selection');
  return {
    content: (
      <>
        <RadioField
          label={text().captured}
          {...bind(mode)}
          choices={[
            { value: 'selection', label: text().area, hint: text().areaHint },
            { value: 'window', label: text().window, hint: text().windowHint },
          ]}
        />
        <p class="quiet">{text().screenshotHint}</p>
      </>
    ),
    confirm: text().capture,
    async create() {
      const picture = await capture(mode.value);
      if (picture === null) return undefined;
      try {
        return { path: await createPdfFromPicture({ path: picture }), name: text().screenshot };
      } finally {
        await discardTemporaryFile({ path: picture }).catch(() => {});
      }
    },
  };
}

/** This window gets out of the way meanwhile. */
async function capture(mode: 'selection' | 'window') {
  const { minimise, comeBack } = window.orvan.shell;
  await minimise();
  try {
    return await captureScreenshot({ mode });
  } finally {
    await comeBack();
  }
}
