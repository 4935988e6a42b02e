import { useSignal } from '@preact/signals';
import { createBlankPdf } from '../../bridge/create';
import { lastChoices } from '../../widgets/last-choices';
import type { Source } from './source';
import { text } from './texts';

/** Upright, in points. */
const papers = {
  A4: [595.28, 841.89],
  Letter: [612, 792],
  Legal: [612, 1008],
  A3: [841.89, 1190.55],
  A5: [419.53, 595.28],
} as const;

type Paper = keyof typeof papers;

const { choices: lastCreated, change: keepCreated } = lastChoices('blank-page', () => ({
  paper: 'A4' as Paper,
  isLying: false,
}));

function sizeOf(paper: Paper, isLying: boolean) {
  const [width, height] = papers[paper];
  return isLying ? { width: height, height: width } : { width, height };
}

export function useBlankPage(): Source {
  const choices = useSignal(lastCreated.peek());
  const { paper, isLying } = choices.value;
  const positions = [
    { label: text().upright, isLying: false },
    { label: text().lying, isLying: true },
  ];
  return {
    content: (
      <>
        <fieldset class="sheets">
          <legend class="field-label">{text().paper}</legend>
          {(Object.keys(papers) as Paper[]).map((name) => (
            <Sheet
              key={name}
              group="paper"
              label={name}
              {...sizeOf(name, isLying)}
              isChosen={name === paper}
              onChoose={() => (choices.value = { paper: name, isLying })}
            />
          ))}
        </fieldset>
        <fieldset class="sheets">
          <legend class="field-label">{text().orientation}</legend>
          {positions.map((position) => (
            <Sheet
              key={position.label}
              group="orientation"
              label={position.label}
              {...sizeOf('A5', position.isLying)}
              isChosen={position.isLying === isLying}
              onChoose={() => (choices.value = { paper, isLying: position.isLying })}
            />
          ))}
        </fieldset>
      </>
    ),
    async create() {
      const { width, height } = sizeOf(paper, isLying);
      const path = await createBlankPdf({ widthPts: width, heightPts: height });
      keepCreated(choices.peek());
      return { path, name: '' };
    },
  };
}

/** `width` and `height` in points. */
function Sheet({ group, label, width, height, isChosen, onChoose }: {
  group: 'paper' | 'orientation';
  label: string;
  width: number;
  height: number;
  isChosen: boolean;
  onChoose: () => void;
}) {
  const inPixels = (points: number) => `${points / 14}px`;
  return (
    <label class="sheet in-column">
      <input
        type="radio"
        name={group}
        checked={isChosen}
        autofocus={isChosen && group === 'paper'}
        onChange={onChoose}
      />
      <span class="sheet-place">
        <span class="page-image" style={{ width: inPixels(width), height: inPixels(height) }} />
      </span>
      {label}
    </label>
  );
}
