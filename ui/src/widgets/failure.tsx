import { failureText } from '../bridge/failure-text';

/** What stands above it may be long. */
const show = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });

/** Why something has failed, if it has. */
export function Failure({ reason, testId }: { reason: unknown; testId?: string }) {
  if (reason === undefined) return null;
  return (
    <p ref={show} class="failure" role="alert" data-testid={testId}>
      {failureText(reason)}
    </p>
  );
}
