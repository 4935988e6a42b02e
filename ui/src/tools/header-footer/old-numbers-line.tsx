import { signal } from '@preact/signals';
import { ofDocument } from '../../documents/of-document';
import type { OpenDocument } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import { Button } from '../../widgets/button';
import { StripLine } from '../../widgets/strip-line';
import { openToolPanel } from '../../workspace/places';
import { countAnew, entriesOf, withOldNumbers } from './entries';
import { text } from './texts';

/** The pages, in order, for which people know how they are numbered. */
const knownOrder = ofDocument((document) => signal(orderOf(document)));

const orderOf = ({ pages }: OpenDocument) => pages.value.map(({ id }) => id).join();

/** Offers to count the pages anew after they have come, gone or moved. */
export function OldNumbersLine({ document }: { document: OpenDocument }) {
  const order = orderOf(document);
  const former = knownOrder(document);
  // Most documents have no numbers of ours, and reading them takes a while.
  if (former.value === order || whyNotChanged(document)) return null;
  return <Offer document={document} close={() => (former.value = order)} />;
}

function Offer({ document, close }: { document: OpenDocument; close: () => void }) {
  const old = withOldNumbers(entriesOf(document).value.value ?? []);
  if (old.length === 0 || openToolPanel.value === 'header-footer') return null;
  return (
    <StripLine
      kind="warning"
      testId="old-numbers"
      onClose={close}
      buttons={
        <Button kind="outlined" testId="count-anew" onClick={() => void countAnew(document, old)}>
          {text().countAnew}
        </Button>
      }
    >
      {text().oldNumbers}
    </StripLine>
  );
}
