import { batch, signal } from '@preact/signals';
import { closePdf } from '../../bridge/documents';
import * as commands from '../../bridge/scanner';
import type { ScanSettings, Scanner, ScannerAbilities, ScannerUnit } from '../../bridge/scanner';
import { type ShownPicture, showPicture } from './source';

// Outlives the dialog: what was scanned is there again when somebody closed it by mistake.

export const scanners = signal<readonly Scanner[]>([]);
/** Also while it is being opened. */
export const chosen = signal<Scanner | undefined>(undefined);
export const opened = signal<{ scanner: Scanner; abilities: ScannerAbilities } | undefined>(undefined);
export const activity = signal<'opening' | 'scanning' | undefined>(undefined);
/** How many pages the present scan has brought. */
export const arrived = signal(0);
export const pages = signal<readonly ShownPicture[]>([]);
export const failure = signal<unknown>(undefined);

/** Scanners are found one by one; only after this time it is clear that one is alone. */
const settlingTime = 300;

let work = Promise.resolve();
let letGo = Promise.resolve();
let isStopped = false;

/** One after the other; what is scanned waits for nothing and lets nothing else begin. */
function carryOut(kind: 'opening' | 'scanning', task: () => Promise<void>) {
  if (activity.peek() === 'scanning' || (kind === 'scanning' && activity.peek())) return;
  activity.value = kind;
  failure.value = undefined;
  const own = work
    .then(task)
    .catch((reason) => void (failure.value = reason))
    .finally(() => {
      if (work === own) activity.value = undefined;
    });
  work = own;
}

/** Answers what ends it and lets go of the scanner. */
export function lookForScanners(wantedUnit: (scanner: Scanner) => ScannerUnit | undefined) {
  let isLooking = true;
  let settling: ReturnType<typeof setTimeout>;

  function openTheOnlyOne() {
    const [scanner, another] = scanners.peek();
    if (isLooking && scanner && !another && !opened.peek()) open(scanner, wantedUnit(scanner));
  }
  function found(list: Scanner[]) {
    if (!isLooking) return;
    scanners.value = list;
    if (!list.some(({ id }) => id === chosen.peek()?.id)) forgetScanner();
    clearTimeout(settling);
    settling = setTimeout(openTheOnlyOne, settlingTime);
  }

  const begun = letGo.then(async () => {
    failure.value = undefined;
    if (isLooking) await commands.startLookingForScanners({ onChange: found });
  });
  begun.catch((reason) => (failure.value = reason));

  return () => {
    isLooking = false;
    letGo = begun.then(release).catch(() => {});
  };
}

function forgetScanner() {
  batch(() => {
    chosen.value = undefined;
    opened.value = undefined;
  });
}

async function release() {
  if (activity.peek() === 'scanning') {
    stopScan();
    await work;
  }
  await commands.stopLookingForScanners();
  await work;
  forgetScanner();
  scanners.value = [];
}

export function open(scanner: Scanner, unit?: ScannerUnit) {
  carryOut('opening', async () => {
    const previous = opened.peek();
    opened.value = undefined;
    chosen.value = scanner;
    if (previous) await commands.closeScanner({ deviceId: previous.scanner.id });
    await learnAbilities(scanner, async () => {
      const abilities = await commands.openScanner({ deviceId: scanner.id });
      const hasUnit = abilities.units.some((known) => known.unit === unit);
      if (!unit || !hasUnit || unit === abilities.selectedUnit) return abilities;
      return commands.selectScannerUnit({ deviceId: scanner.id, unit });
    });
  });
}

export function selectUnit(unit: ScannerUnit) {
  const { scanner } = opened.peek()!;
  const select = () => commands.selectScannerUnit({ deviceId: scanner.id, unit });
  carryOut('opening', () => learnAbilities(scanner, select));
}

/** After a failure the scanner can be chosen again. */
async function learnAbilities(scanner: Scanner, ask: () => Promise<ScannerAbilities>) {
  try {
    const abilities = await ask();
    // Unplugged meanwhile, it is no longer the chosen one.
    if (chosen.peek() === scanner) opened.value = { scanner, abilities };
  } catch (reason) {
    forgetScanner();
    throw reason;
  }
}

export function scan(settings: ScanSettings) {
  const { scanner } = opened.peek()!;
  carryOut('scanning', async () => {
    arrived.value = 0;
    isStopped = false;
    // Answers at once, unless its driver has ended since.
    await commands.openScanner({ deviceId: scanner.id });
    if (isStopped) return;
    const onPage = (count: number) => (arrived.value = count);
    const paths = await commands.scanPages({ deviceId: scanner.id, spec: settings, onPage });
    for (const path of paths) {
      const page = await showPicture(path);
      pages.value = [...pages.peek(), page];
    }
  });
}

export function stopScan() {
  isStopped = true;
  const scanner = opened.peek()?.scanner;
  if (scanner) void commands.cancelScan({ deviceId: scanner.id });
}

export function dropPages(dropped: readonly ShownPicture[]) {
  const list = pages.peek();
  pages.value = list.filter((page) => !dropped.includes(page));
  for (const page of list) if (dropped.includes(page)) void closePdf(page.id);
}

export function movePage(from: number, to: number) {
  const list = pages.peek();
  if (to < 0 || to >= list.length) return;
  pages.value = list.toSpliced(from, 1).toSpliced(to, 0, list[from]!);
}
