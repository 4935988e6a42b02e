import { useSignal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';

/** Which part of a long list is in sight, in pixels: only its rows need to exist. */
export function useSeenPart(list: RefObject<HTMLElement | null>) {
  const seen = useSignal({ top: 0, height: 0 });
  useEffect(() => {
    const element = list.current!;
    const look = () => {
      const { scrollTop: top, clientHeight: height } = element;
      seen.value = { top, height };
    };
    const resizing = new ResizeObserver(look);
    resizing.observe(element);
    element.addEventListener('scroll', look);
    return () => resizing.disconnect();
  }, []);
  return seen;
}
