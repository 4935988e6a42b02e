import type { OpenDocument } from '../documents/open-document';
import { clearSelection } from '../viewer/page-tool';
import { StripButton, StripLine } from '../widgets/strip-line';
import { openToolPanel } from '../workspace/places';
import { showTool } from '../workspace/use-tool';
import { mayMark, marksOf } from './marks';
import { text } from './texts';

/** Whoever saves or sends the file now gives away what looks as if it were done. */
export function MarksLine({ document }: { document: OpenDocument }) {
  const count = marksOf(document).countPlaces();
  if (count === 0 || openToolPanel.value === 'redact') return null;
  return (
    <StripLine
      kind="warning"
      testId="marked"
      buttons={
        mayMark(document) && (
          <StripButton
            icon="list"
            words={text().review}
            testId="review-marks"
            onClick={() => {
              clearSelection(); // or the tool would mark what is selected
              showTool('redact');
            }}
          />
        )
      }
    >
      {text().stillMarked(count)}
    </StripLine>
  );
}
