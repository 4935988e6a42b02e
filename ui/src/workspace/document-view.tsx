import { useEffect } from 'preact/hooks';
import type { OpenDocument } from '../documents/open-document';
import { documentLines, layerLoaders } from '../tools/tool';
import { addPageLayer } from '../viewer/layers';
import { ViewerView } from '../viewer/viewer-view';
import { Notices, notifyFailure } from '../widgets/notices';
import { LoadedPart } from './loaded-part';

let hasLayers = false;

/** Once, when there is a first page to lay them over. */
function loadLayers() {
  if (hasLayers) return;
  hasLayers = true;
  for (const load of layerLoaders()) load().then(addPageLayer, notifyFailure);
}

/** The document, below what there is to say about all of it. */
export function DocumentView({ document }: { document: OpenDocument }) {
  useEffect(loadLayers, []);
  return (
    <div class="document-view">
      {documentLines().map(({ load }, index) => (
        <LoadedPart key={index} load={load} document={document} />
      ))}
      <ViewerView document={document} />
      <Notices />
    </div>
  );
}
