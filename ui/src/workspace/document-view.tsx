import type { OpenDocument } from '../documents/open-document';
import { documentLines } from '../tools/tool';
import { ViewerView } from '../viewer/viewer-view';
import { Notices } from '../widgets/notices';
import { LoadedPart } from './loaded-part';

/** The document, below what there is to say about all of it. */
export function DocumentView({ document }: { document: OpenDocument }) {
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
