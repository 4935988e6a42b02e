/** Outlines on a grid of 20 by 20, drawn with one line width. */
const outlines = {
  add: 'M10 4v12M4 10h12',
  blankPage: 'M5 2.5h6.5L15 6v11.5H5zM11.5 2.5V6H15M10 9v5M7.5 11.5h5',
  check: 'M4 10.5l4 4 8-9',
  chevronDown: 'M6 8l4 4 4-4',
  chevronLeft: 'M12 6l-4 4 4 4',
  chevronRight: 'M8 6l4 4-4 4',
  close: 'M5 5l10 10M15 5L5 15',
  collapse: 'M9 3.5V9H3.5M3 3l6 6M11 16.5V11h5.5M17 17l-6-6',
  combine: 'M3 3.5h6v7H3zM11 9.5h6v7h-6zM12 5h2.5v2.5M8 15H5.5v-2.5',
  comment: 'M3 4h14v10H9l-4 3v-3H3zM6.5 7.5h7M6.5 10.5h4.5',
  compress: 'M10 2.5v5M7.5 5.5L10 8l2.5-2.5M10 17.5v-5M7.5 14.5L10 12l2.5 2.5M3.5 10h13',
  convert: 'M3.5 8V6.5h12M12.5 3.5l3 3-3 3M16.5 12v1.5h-12M7.5 10.5l-3 3 3 3',
  crop: 'M6 2.5V14h11.5M2.5 6H14v11.5',
  document: 'M5 2.5h6.5L15 6v11.5H5zM11.5 2.5V6H15',
  down: 'M10 4v12M5 11l5 5 5-5',
  duplicate: 'M7 6.5h9v11H7zM13 3.5H4v11',
  expand: 'M11.5 3h5.5v5.5M17 3l-6 6M8.5 17H3v-5.5M3 17l6-6',
  exportTo: 'M10 12.5V3M6.5 6L10 2.5 13.5 6M4 10.5V17h12v-6.5',
  extract: 'M9 3H4v14h5M8 10h9M13.5 6.5L17 10l-3.5 3.5',
  fitPage: 'M5 3h10v14H5zM10 6v3M8.7 7.3L10 6l1.3 1.3M10 14v-3M8.7 12.7L10 14l1.3-1.3',
  fitWidth: 'M3 3v14M17 3v14M6 10h8M8 8l-2 2 2 2M12 8l2 2-2 2',
  folder: 'M2.5 4.5h5l2 2h8v9.5h-15z',
  form: 'M3 3.5h14v5H3zM3 12h4v4H3zM10 14h7M5.5 6h3',
  info: 'M10 2.5a7.5 7.5 0 1 0 .01 0zM10 9v5M10 6v.3',
  insert: 'M4 2.5h12v5H4zM4 12.5h12v5H4zM2 10h16',
  list: 'M7 5h10M7 10h10M7 15h10M3.2 5v.01M3.2 10v.01M3.2 15v.01',
  lock: 'M4.5 9h11v8h-11zM7 9V6.5a3 3 0 0 1 6 0V9M10 12v2',
  minus: 'M4 10h12',
  more: 'M10 4.2a.4.4 0 1 0 .01 0zM10 9.6a.4.4 0 1 0 .01 0zM10 15a.4.4 0 1 0 .01 0z',
  pencil: 'M3.5 16.5l.8-3.6L13.6 3.6l2.8 2.8-9.3 9.3zM11.6 5.6l2.8 2.8',
  picture: 'M2.5 4h15v12h-15zM2.5 13l4-4 4 4 2.5-2.5 4.5 4M13 7.5v.01',
  print: 'M6 7V2.5h8V7M5.5 14H3V7h14v7h-2.5M6 11.5h8v6H6z',
  redo: 'M16.5 8h-9a4 4 0 0 0 0 8H12M13 4.5L16.5 8 13 11.5',
  replace: 'M4 7h11M12 4l3 3-3 3M16 13H5M8 10l-3 3 3 3',
  rotateLeft: 'M4.5 8.5A6.2 6.2 0 1 1 4 12M4 4v4.7h4.7',
  rotateRight: 'M15.5 8.5A6.2 6.2 0 1 0 16 12M16 4v4.7h-4.7',
  save: 'M3 3h11l3 3v11H3zM6.5 3v4.5h6V3M6 17v-6h8v6',
  search: 'M8.5 3a5.5 5.5 0 1 0 .01 0zM12.5 12.5l4.5 4.5',
  settings: 'M3 6h7M14.5 6H17M3 14h2.5M10 14h7M12.3 3.8a2.2 2.2 0 1 0 .01 0zM7.7 11.8a2.2 2.2 0 1 0 .01 0z',
  shield: 'M10 2.5l6.5 2.3v4.7c0 3.8-2.7 6.6-6.5 8-3.8-1.4-6.5-4.2-6.5-8V4.8zM7 9.8l2.2 2.2L13 8',
  signature: 'M2.5 14.5c3-1 6-7.5 5.5-10.5-2-1-3.5 5-2.5 9 .5 1.5 2 1 3-1s1.5-1 1.5.5 1 1.5 2 .5 1.5 1 3 .5M2.5 17.5h15',
  split: 'M5 2.5h10v5H5zM5 12.5h10v5H5zM2 10h2M6.5 10h2M11 10h2M15.5 10h2',
  text: 'M4 5V3.5h12V5M10 3.5v13M7.5 16.5h5',
  trash: 'M3.5 5.5h13M8 5.5V3h4v2.5M5 5.5l.8 11.5h8.4L15 5.5M8.3 8.5v5.5M11.7 8.5v5.5',
  undo: 'M3.5 8h9a4 4 0 0 1 0 8H8M7 4.5L3.5 8 7 11.5',
  unlock: 'M4.5 9h11v8h-11zM7 9V6.5a3 3 0 0 1 5.9-.8M10 12v2',
  up: 'M10 16V4M5 9l5-5 5 5',
  warning: 'M10 3l7.5 13.5h-15zM10 8v4M10 14.3v.01',
};

type KnownIcon = keyof typeof outlines;
/** One of those above, or an outline that only one tool needs. */
export type IconName = KnownIcon | `M${string}`;

export function Icon({ name }: { name: IconName }) {
  return (
    <svg class="icon" viewBox="0 0 20 20" aria-hidden="true">
      <path d={outlines[name as KnownIcon] ?? name} />
    </svg>
  );
}
