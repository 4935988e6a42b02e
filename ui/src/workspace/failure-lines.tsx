import { failureText } from '../bridge/failure-text';
import { Button } from '../widgets/button';
import { FileFailure, type FailureNotice, dismissFailure, shownFailures } from '../widgets/notices';
import { StripLine } from '../widgets/strip-line';

/** What went wrong, each with the next step if there is one. They cover nothing. */
export function FailureLines() {
  return (
    <>
      {shownFailures().map((notice) => (
        <StripLine
          key={notice.number}
          kind="danger"
          testId="notice"
          buttons={<NextSteps notice={notice} />}
          onClose={() => dismissFailure(notice.number)}
        >
          {failureText(notice.failure)}
        </StripLine>
      ))}
    </>
  );
}

function NextSteps({ notice: { number, failure } }: { notice: FailureNotice }) {
  if (!(failure instanceof FileFailure)) return null;
  return failure.nextSteps.map(({ label, run }) => (
    <Button
      key={label}
      kind="outlined"
      onClick={() => {
        dismissFailure(number);
        void run();
      }}
    >
      {label}
    </Button>
  ));
}
