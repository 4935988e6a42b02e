// The keyboard's way through the window: F6 from part to part, arrows from row to row.

const parts = [
  '.tabs',
  '.toolbar',
  '.start-content',
  '.rail.left',
  '.side-panel',
  '.strip-line',
  '.viewer',
  '.tool-panel',
  '.rail:not(.left)',
];

/** What a part begins with: the chosen one of several, or else the first that takes the focus. */
const beginnings = [
  '[aria-selected=true]:not([role=option])',
  '[aria-pressed=true]:not(.toolbar *)',
  ':is(button, input, select, textarea):not(:disabled), [tabindex="0"]',
];

function enter(part: HTMLElement) {
  const inside = part.tabIndex === 0 ? [] : beginnings;
  const control = inside.map((one) => part.querySelector<HTMLElement>(one)).find((one) => one);
  (control ?? part).focus();
}

export function focusNextPart(direction: 1 | -1) {
  const there = parts.flatMap((part) => document.querySelector<HTMLElement>(part) ?? []);
  const present = there.findIndex((part) => part.contains(document.activeElement));
  const first = direction > 0 ? 0 : there.length - 1;
  const next = present < 0 ? first : (present + direction + there.length) % there.length;
  if (there[next]) enter(there[next]);
}

const rows = [
  'ul > li > button:first-child',
  ':is(.comment, .signature) > button:first-child',
  '.rail > button',
].join();

/** Answers whether the focus stands in such a list. */
export function moveInList(target: EventTarget | null, direction: 1 | -1) {
  if (!(target instanceof HTMLElement) || !target.matches(rows)) return false;
  const all = [...target.closest('ul, .rail, .side-panel, .tool-panel')!.querySelectorAll<HTMLElement>(rows)];
  all[all.indexOf(target) + direction]?.focus();
  return true;
}
