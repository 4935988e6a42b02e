import { failureText, signedDocument } from '../bridge/failure-text';
import { testIds } from '../test-ids';
import { Button } from '../widgets/button';
import { FileFailure, type FailureNotice, dismissFailure, shownFailures } from '../widgets/notices';
import { StripLine } from '../widgets/strip-line';
import { UnsignedCopyButton } from './unsigned-copy-button';

/** What went wrong, each with the next step if there is one. They cover nothing. */
export function FailureLines() {
  return (
    <>
      {shownFailures().map((notice) => (
        <StripLine
          key={notice.number}
          kind="danger"
          testId={testIds.notice}
          buttons={<NextSteps notice={notice} />}
          onClose={() => dismissFailure(notice.number)}
        >
          {failureText(notice.failure)}
        </StripLine>
      ))}
    </>
  );
}

function NextSteps({ notice: { number, failure, document } }: { notice: FailureNotice }) {
  const dismiss = () => dismissFailure(number);
  if (failure === signedDocument && document)
    return <UnsignedCopyButton document={document} onSaved={dismiss} />;
  if (!(failure instanceof FileFailure)) return null;
  return failure.nextSteps.map(({ label, run }) => (
    <Button
      key={label}
      kind="outlined"
      onClick={() => {
        dismiss();
        void run();
      }}
    >
      {label}
    </Button>
  ));
}
