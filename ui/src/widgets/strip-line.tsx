import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { Button } from './button';
import { Icon, type IconName } from './icon';
import { texts } from '../language/language';

const text = texts({
  close: ['Close this line', 'Skloni ovaj red'],
});

const closers = new Set<() => void>();

export const canCloseLine = () => closers.size > 0;

/** The one that came last, as Escape does; false if there is none. */
export function closeLastLine() {
  const close = [...closers].at(-1);
  close?.();
  return close !== undefined;
}

/** For the strip: in words, or as the icon alone where there is little room. */
export function StripButton({ icon, words, testId, onClick }: {
  icon: IconName;
  words: string;
  testId: string;
  onClick: () => void;
}) {
  return (
    <Button kind="outlined" icon={icon} title={words} testId={testId} onClick={onClick}>
      <span class="words">{words}</span>
    </Button>
  );
}

/** One line above the document, on a matter that concerns all of it. */
export function StripLine({ kind = 'info', icon, children, buttons, testId, onClose }: {
  /** Colour and icon; the words must say it too. */
  kind?: 'info' | 'good' | 'warning' | 'danger';
  icon?: IconName;
  children: ComponentChildren;
  buttons?: ComponentChildren;
  testId?: string;
  onClose?: () => void;
}) {
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    if (!close.current) return;
    const closeNow = () => close.current?.();
    closers.add(closeNow);
    return () => void closers.delete(closeNow);
  }, [onClose !== undefined]);
  const usual = { info: 'info', good: 'check', warning: 'warning', danger: 'warning' } as const;
  return (
    <div class={`strip-line in-row ${kind}`} role={kind === 'danger' ? 'alert' : 'status'} data-testid={testId}>
      <Icon name={icon ?? usual[kind]} />
      <div class="strip-content in-row">
        <p>{children}</p>
        {buttons}
      </div>
      {onClose && <Button icon="close" title={text().close} onClick={onClose} />}
    </div>
  );
}
