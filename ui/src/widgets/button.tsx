import type { ComponentChildren } from 'preact';
import { Icon, type IconName } from './icon';

interface ButtonProps {
  icon?: IconName;
  /** The name for screen readers and the tooltip, where the icon stands alone. */
  title?: string;
  children?: ComponentChildren;
  kind?: 'plain' | 'primary' | 'danger' | 'outlined';
  disabled?: boolean;
  pressed?: boolean;
  type?: 'button' | 'submit';
  /** Has the focus when its dialog opens. */
  autoFocus?: boolean;
  /** -1: keys do the same elsewhere. */
  tabIndex?: -1;
  testId?: string;
  onClick?: (event: MouseEvent) => void;
}

export function Button(props: ButtonProps) {
  const { icon, title, children, kind = 'plain', disabled, pressed, type = 'button' } = props;
  return (
    <button
      type={type}
      class={`button ${kind} ${children ? '' : 'icon-only'}`}
      title={title}
      aria-label={children ? undefined : title}
      aria-pressed={pressed}
      disabled={disabled}
      autofocus={props.autoFocus}
      tabIndex={props.tabIndex}
      data-testid={props.testId}
      onClick={props.onClick}
    >
      {icon && <Icon name={icon} />}
      {children}
    </button>
  );
}
