import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { type MissingPart, missingPart } from '../bridge/documents';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure } from '../widgets/notices';
import { StripLine } from '../widgets/strip-line';
import { text } from './texts';

/** Says that there may have been more pages, until they are saved in a file of their own. */
export function MissingPartLine({ document }: { document: OpenDocument }) {
  const missing = useSignal<MissingPart | null>(null);
  useEffect(() => {
    missingPart(document.id).then((part) => (missing.value = part), notifyFailure);
  }, []);
  if (!missing.value || document.path.value !== document.openedFrom) return null;
  return (
    <StripLine kind="warning" testId="missing-part" onClose={() => (missing.value = null)}>
      {{ end: text().isCutOff, pages: text().lacksPages, parts: text().lacksParts }[missing.value]}
    </StripLine>
  );
}
