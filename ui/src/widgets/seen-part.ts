import { useSignal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';

/** Which part of a long list is in sight, in pixels: only its rows need to exist. */
export function useSeenPart(list: RefObject<HTMLElement | null>) {
  const seen = useSignal({ top: 0, height: 0 });
  useEffect(() => {
    const look = () => {
      const { scrollTop: top, clientHeight: height } = list.current!;
      seen.value = { top, height };
    };
    const resizing = new ResizeObserver(look);
    resizing.observe(list.current!);
    list.current!.addEventListener('scroll', look);
    return () => resizing.disconnect();
  }, []);
  return seen;
}
