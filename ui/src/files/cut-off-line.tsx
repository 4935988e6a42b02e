import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure } from '../widgets/notices';
import { StripLine } from '../widgets/strip-line';
import { text } from './texts';

/** Says that there may have been more pages, until they are saved in a file of their own. */
export function CutOffLine({ document }: { document: OpenDocument }) {
  const isShown = useSignal(false);
  useEffect(() => {
    window.orvan.isCutOff(document.id).then((isCutOff) => (isShown.value = isCutOff), notifyFailure);
  }, []);
  if (!isShown.value || document.path.value !== document.openedFrom) return null;
  return (
    <StripLine kind="warning" testId="cut-off" onClose={() => (isShown.value = false)}>
      {text().isCutOff}
    </StripLine>
  );
}
