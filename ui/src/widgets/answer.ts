import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { notifyFailure } from './notices';

/**
 * What `ask` was answered last. It is asked again when something that is `given` changes: an answer from
 * before counts for nothing then. It need not ask at all.
 */
export function useAnswer<Told>(ask: () => Promise<Told> | undefined, given: readonly unknown[]) {
  const answer = useSignal<Told | undefined>(undefined);
  useEffect(() => {
    let isWanted = true;
    const take = (told?: Told) => isWanted && (answer.value = told);
    const asked = ask();
    if (asked) asked.then(take, notifyFailure);
    else take();
    return () => void (isWanted = false);
  }, given);
  return answer.value;
}
