import type { Changed } from '../../bridge/documents';
import { type AppliedHeaderFooter, listHeaderFooters, updateHeaderFooter } from '../../bridge/stamps';
import { contentReading } from '../../documents/content-reading';
import { type OpenDocument, changedPage } from '../../documents/open-document';
import { attempt } from '../../widgets/notices';
import { closeToolPanel } from '../../workspace/places';

/** The headers and footers that a document has. */
export const entriesOf = contentReading(listHeaderFooters);

/** Carries out a change of entries, whose texts can stand on any page: pages have moved since. */
export function changeAnywhere(
  document: OpenDocument,
  run: () => Promise<Changed>,
  inPlaceOf?: () => number | undefined,
) {
  return document.change(run, (pages) => pages.map(changedPage), undefined, { inPlaceOf });
}

export const withOldNumbers = (entries: readonly AppliedHeaderFooter[]) =>
  entries.filter(({ onPages }) => onPages?.hasOldNumbers);

export const countAnew = (document: OpenDocument, entries: readonly AppliedHeaderFooter[]) =>
  attempt(updateHeaderFooter, async () => {
    for (const { id: entryId, spec } of entries)
      await changeAnywhere(document, () =>
        updateHeaderFooter(document.id, { entryId, spec, keepDate: true }),
      );
  });

export const closePanel = () => closeToolPanel('header-footer');
