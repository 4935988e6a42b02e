import type { ComponentChildren } from 'preact';

/** One without a value is left out. */
export type Fact = [label: string, value: ComponentChildren];

/** No list to screen readers: they leave lists out when a dialog is told. */
export function Facts({ facts }: { facts: Fact[] }) {
  return (
    <dl class="facts" role="none">
      {facts.map(
        ([label, value]) =>
          value && (
            <div key={label}>
              <dt role="none">{label}</dt>
              <dd role="none">{value}</dd>
            </div>
          ),
      )}
    </dl>
  );
}
