import type { ScanSettings, Scanner, ScannerAbilities } from '../../bridge/scanner';
import { CheckField, ChoiceField } from '../../widgets/field';
import { lastChoices } from '../../widgets/last-choices';
import { selectUnit } from './scanning';
import { text } from './texts';

/** Upright, in centimetres. */
const papers = {
  A4: [21, 29.7],
  Letter: [21.59, 27.94],
  Legal: [21.59, 35.56],
  A3: [29.7, 42],
  A5: [14.8, 21],
  A6: [10.5, 14.8],
} as const;

type Paper = keyof typeof papers | 'whole';

interface Choices extends Pick<ScanSettings, 'unit' | 'resolution' | 'colorMode' | 'duplex'> {
  paper: Paper;
}

const first: Omit<Choices, 'unit'> = {
  resolution: 300,
  colorMode: 'color',
  duplex: false,
  paper: 'A4',
};

/** By maker and model: the other name changes with the socket that a scanner is plugged into. */
const remembered = lastChoices<Record<string, Partial<Choices>>>('scanners', () => ({}));

function change(scanner: Scanner, changed: Partial<Choices>) {
  const known = remembered.choices.peek()[scanner.name];
  remembered.change({ [scanner.name]: { ...known, ...changed } });
}

export const lastUnit = (scanner: Scanner) => remembered.choices.peek()[scanner.name]?.unit;

/** Many scanners for a paper are a few millimetres smaller than it. */
const tolerance = 0.5;

function papersOf({ units: [unit] }: ScannerAbilities): Paper[] {
  const fits = (paper: keyof typeof papers) =>
    papers[paper][0] <= unit!.physicalWidthCm + tolerance &&
    papers[paper][1] <= unit!.physicalHeightCm + tolerance;
  return [...(Object.keys(papers) as (keyof typeof papers)[]).filter(fits), 'whole'];
}

/** What was chosen for this scanner, as far as it can do it. */
function choicesFor(scanner: Scanner, abilities: ScannerAbilities): Choices {
  const wanted = { ...first, ...remembered.choices.value[scanner.name] };
  const { resolutions, supportsDuplex } = abilities.units[0]!;
  return {
    ...wanted,
    unit: abilities.selectedUnit,
    resolution: resolutions.find((one) => one >= wanted.resolution) ?? resolutions.at(-1)!,
    duplex: wanted.duplex && supportsDuplex,
    paper: papersOf(abilities).includes(wanted.paper) ? wanted.paper : 'whole',
  };
}

export function settingsFor(scanner: Scanner, abilities: ScannerAbilities): ScanSettings {
  const { paper, ...settings } = choicesFor(scanner, abilities);
  if (paper === 'whole') return settings;
  const [widthCm, heightCm] = papers[paper];
  return { ...settings, widthCm, heightCm };
}

export function ScanSettingsFields({ scanner, abilities }: {
  scanner: Scanner;
  abilities: ScannerAbilities;
}) {
  const { unit, resolution, colorMode, duplex, paper } = choicesFor(scanner, abilities);
  const { resolutions, supportsDuplex } = abilities.units[0]!;
  return (
    <>
      <div class="scan-settings">
        {abilities.units.length > 1 && (
          <ChoiceField
            label={text().source}
            value={unit}
            testId="scan-unit"
            choices={(['flatbed', 'feeder'] as const).map((value) => ({ value, label: text()[value] }))}
            onChange={(unit) => {
              change(scanner, { unit });
              selectUnit(unit);
            }}
          />
        )}
        <ChoiceField
          label={text().paper}
          value={paper}
          testId="scan-paper"
          choices={papersOf(abilities).map((value) => ({
            value,
            label: value === 'whole' ? text().wholeArea : value,
          }))}
          onChange={(paper) => change(scanner, { paper })}
        />
        <ChoiceField
          label={text().colours}
          value={colorMode}
          choices={[
            { value: 'color', label: text().colour },
            { value: 'gray', label: text().grey },
          ]}
          onChange={(colorMode) => change(scanner, { colorMode })}
        />
        <ChoiceField
          label={text().resolution}
          value={String(resolution)}
          testId="scan-resolution"
          choices={resolutions.map((one) => ({ value: String(one), label: `${one} dpi` }))}
          onChange={(resolution) => change(scanner, { resolution: Number(resolution) })}
        />
      </div>
      {supportsDuplex && (
        <CheckField
          label={text().bothSides}
          value={duplex}
          onChange={(duplex) => change(scanner, { duplex })}
        />
      )}
    </>
  );
}
