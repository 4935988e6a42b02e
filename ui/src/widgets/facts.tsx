import type { ComponentChildren } from 'preact';

/** One without a value is left out. */
export type Fact = [label: string, value: ComponentChildren];

/** No list: of what describes a dialog, screen readers leave lists out. */
export function Facts({ facts }: { facts: Fact[] }) {
  return (
    <div class="facts">
      {facts.map(
        ([label, value]) =>
          value && (
            <div key={label}>
              <p class="quiet">{label}</p>
              <p>{value}</p>
            </div>
          ),
      )}
    </div>
  );
}
