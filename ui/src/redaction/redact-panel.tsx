import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { failureText } from '../bridge/failure-text';
import type { OpenDocument } from '../documents/open-document';
import { Button } from '../widgets/button';
import { closeToolPanel } from '../workspace/places';
import { startMarking } from './mark-tool';
import { marksOf } from './marks';
import { MarksView } from './marks-view';
import { OutcomeBox } from './outcome-box';
import { SearchView } from './search-view';
import { text } from './texts';
import './redaction.css';

const closePanel = () => closeToolPanel('redact');

export function RedactPanel({ document }: { document: OpenDocument }) {
  const view = useSignal<'marks' | 'search'>('marks');
  const marks = marksOf(document);
  useEffect(() => startMarking(document, closePanel), [document]);
  // Who turns to another document, or opens one, has not asked to mark anything there.
  useEffect(() => closePanel, [document]);
  const failure = marks.failure.value;
  if (failure !== undefined) return <p class="failure">{failureText(failure)}</p>;
  return (
    <>
      <div class="redaction-views" role="group" aria-label={text().views}>
        {(['marks', 'search'] as const).map((name) => (
          <Button
            key={name}
            kind="outlined"
            icon={name === 'search' ? 'search' : 'list'}
            pressed={view.value === name}
            testId={`redact-${name}`}
            onClick={() => (view.value = name)}
          >
            {text()[name]}
          </Button>
        ))}
      </div>
      {view.value === 'marks' ? (
        <>
          <OutcomeBox document={document} />
          <MarksView document={document} />
        </>
      ) : (
        <SearchView document={document} onMarked={() => (view.value = 'marks')} />
      )}
    </>
  );
}
