import { useSignal } from '@preact/signals';
import type { ComponentType } from 'preact';
import { useEffect } from 'preact/hooks';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure } from '../widgets/notices';

type Part = ComponentType<{ document: OpenDocument }>;

/** A part of a tool, which comes when it is first needed and begins anew with every document. */
export function LoadedPart({ load, document }: { load: () => Promise<Part>; document: OpenDocument }) {
  const part = useSignal<{ Content: Part } | undefined>(undefined);
  useEffect(() => {
    load().then((Content) => (part.value = { Content }), notifyFailure);
  }, [load]);
  const Content = part.value?.Content;
  return Content ? <Content key={document.id} document={document} /> : null;
}
