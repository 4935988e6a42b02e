import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { failureText, isFailure } from '../bridge/failure-text';
import type { OpenDocument } from '../documents/open-document';
import { saveAs } from '../files/saving';
import { describePages } from '../pages/page-ranges';
import { tools } from '../tools/tool';
import { Button } from '../widgets/button';
import { Icon } from '../widgets/icon';
import { attempt } from '../widgets/notices';
import { useTool } from '../workspace/use-tool';
import { showPlace } from '../viewer/viewer-view';
import { coverObstacles, deleteObstacles, removeAttachments, removeProperties } from './applying';
import { type Outcome, marksOf } from './marks';
import { text } from './texts';

/** Brought into sight when it comes: the list below it may be long. */
const show = (box: HTMLElement | null) => box?.scrollIntoView({ block: 'nearest' });

/** What has come of the last try, and what can be done next. */
export function OutcomeBox({ document }: { document: OpenDocument }) {
  const marks = marksOf(document);
  const outcome = marks.outcome.value;
  if (!outcome) return null;
  if (outcome.kind === 'done' && !document.keeps(outcome.after)) {
    // One more step back there was nothing to speak of yet.
    return document.state === outcome.before ? <p role="status">{text().back}</p> : null;
  }
  return outcome.kind === 'done' ? (
    <Done document={document} outcome={outcome} />
  ) : (
    <Refused document={document} outcome={outcome} />
  );
}

function Next({ children, testId, onClick }: {
  children: ComponentChildren;
  testId?: string;
  onClick: () => unknown;
}) {
  return (
    <Button kind="outlined" testId={testId} onClick={() => void attempt(OutcomeBox, onClick)}>
      {children}
    </Button>
  );
}

type Of<Kind> = { document: OpenDocument; outcome: Extract<Outcome, { kind: Kind }> };

/** Words that were removed may still stand there. */
function Unsearched({ names }: { names: readonly string[] }) {
  if (names.length === 0) return null;
  const list = names.map((name) => name || text().unnamed).join(', ');
  return <p>{text().unsearched(list)}</p>;
}

/** Nobody sees on the pages that the title still has a name. */
function Properties({ document, outcome: { properties, withoutProperties } }: Of<'done'>) {
  const haveGone = withoutProperties !== undefined && document.keeps(withoutProperties);
  if (properties.length === 0 || haveGone) return null;
  return (
    <>
      <p>{text().properties(properties)}</p>
      <Next onClick={() => removeProperties(document)}>{text().clearProperties}</Next>
    </>
  );
}

function Done({ document, outcome }: Of<'done'>) {
  const { places, pages, unsearched } = outcome;
  // In a program that can look for it.
  const hidden = tools().find(({ name }) => name === 'hidden-information');
  return (
    <div ref={show} class="redaction-outcome outcome in-column" role="status" data-testid="redact-done">
      <p>
        <Icon name="check" />
        <strong>{text().done(places, pages)}</strong>
      </p>
      <p>{text().proof}</p>
      <p>{text().elsewhere}</p>
      <Unsearched names={unsearched} />
      <Properties document={document} outcome={outcome} />
      {hidden && <Next onClick={() => useTool(hidden)}>{text().hidden}</Next>}
      <Next onClick={() => saveAs(document)}>{text().saveAs}</Next>
      <p class="quiet">{text().undoHint}</p>
    </div>
  );
}

function Refused({ document, outcome: { failure, obstacles, pages, unsearched } }: Of<'refused'>) {
  const shown = useSignal(0);
  const box = useRef<HTMLDivElement>(null);
  // What was in the way has gone: the button that blacks out is next.
  useLayoutEffect(() => {
    const element = box.current!;
    show(element);
    return () => {
      if (!element.contains(window.document.activeElement)) return;
      element.parentElement?.querySelector<HTMLElement>('.tool-panel-end button')?.focus();
    };
  }, []);
  const count = obstacles.length;
  const obstacle = obstacles[shown.value % count];
  const number = document.indexOf(obstacle?.page) + 1;
  const showNext = () => {
    shown.value = (shown.value + 1) % count;
    showPlace(document, obstacles[shown.value]!);
  };
  return (
    <div ref={box} class="redaction-outcome outcome in-column" role="alert" data-testid="redact-refused">
      <p>
        <Icon name="warning" />
        <strong>{text().refused}</strong>
      </p>
      <p class="failure">{failureText(failure)}</p>
      <Unsearched names={unsearched} />
      {pages.length > 0 && <p>{text().picturesOn(describePages(pages))}</p>}
      {isFailure(failure, 'AttachmentNotSearched') && (
        <Next testId="redact-detach" onClick={() => removeAttachments(document)}>
          {text().detach}
        </Next>
      )}
      {obstacle && (
        <>
          <p>{text().crossing(number, shown.value + 1, count)}</p>
          <Next onClick={showNext}>{text().show(count)}</Next>
          <Next testId="redact-cover" onClick={() => coverObstacles(document, obstacles)}>
            {text().cover(count)}
          </Next>
          {obstacles.every(({ canGo }) => canGo) && (
            <Next testId="redact-clear" onClick={() => deleteObstacles(document, obstacles)}>
              {text().delete(count)}
            </Next>
          )}
        </>
      )}
    </div>
  );
}
