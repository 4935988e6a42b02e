import { useEffect, useRef } from 'preact/hooks';
import { createPdfFromScan } from '../../bridge/scanner';
import { Button } from '../../widgets/button';
import { Failure } from '../../widgets/failure';
import { ChoiceField } from '../../widgets/field';
import { ScanSettingsFields, lastUnit, settingsFor } from './scan-settings';
import { ScannedPages } from './scanned-pages';
import * as scanning from './scanning';
import type { Source } from './source';
import { text } from './texts';

export function useScanner(isShown: boolean): Source {
  useEffect(() => (isShown ? scanning.lookForScanners(lastUnit) : undefined), [isShown]);

  const hasPages = scanning.pages.value.length > 0;
  const isReady = scanning.opened.value !== undefined && scanning.activity.value === undefined;
  return {
    content: (
      <>
        <ScannerChoice />
        {scanning.activity.value === 'scanning' ? (
          <ScanProgress />
        ) : scanning.opened.value ? (
          <ScanSettingsFields {...scanning.opened.value} />
        ) : (
          scanning.activity.value === 'opening' && (
            <p class="quiet" role="status">
              {text().opening}
            </p>
          )
        )}
        {hasPages && isReady && (
          <Button kind="outlined" icon="add" testId="scan-more" onClick={scanAsChosen}>
            {text().scanMore}
          </Button>
        )}
        <Failure reason={scanning.failure.value} />
        {hasPages && <ScannedPages />}
      </>
    ),
    confirm: hasPages ? undefined : text().scan,
    canConfirm: hasPages ? scanning.activity.value !== 'scanning' : isReady,
    async create() {
      const scanned = scanning.pages.peek();
      if (scanned.length === 0) {
        scanAsChosen();
        return undefined;
      }
      const path = await createPdfFromScan({ paths: scanned.map((page) => page.path) });
      scanning.dropPages(scanned);
      return { path, name: text().scanName };
    },
  };
}

function scanAsChosen() {
  const { scanner, abilities } = scanning.opened.peek()!;
  scanning.scan(settingsFor(scanner, abilities));
}

function ScannerChoice() {
  const known = scanning.scanners.value;
  if (known.length === 0) {
    return (
      <div class="no-files create-empty quiet" role="status">
        <p>{text().looking}</p>
        <p>{text().noScanner}</p>
      </div>
    );
  }
  const only = known.length === 1 ? known[0] : undefined;
  if (only || scanning.activity.value === 'scanning') {
    return (
      <div class="scanner-name in-row">
        <strong>{(only ?? scanning.chosen.value)?.name}</strong>
        {only && !scanning.chosen.value && scanning.failure.value !== undefined && (
          <Button kind="outlined" onClick={() => scanning.open(only, lastUnit(only))}>
            {text().tryAgain}
          </Button>
        )}
      </div>
    );
  }
  const choices = known.map(({ id, name }) => ({ value: id, label: name }));
  return (
    <ChoiceField
      label={text().scanner}
      value={scanning.chosen.value?.id ?? ''}
      testId="scanner"
      choices={scanning.chosen.value ? choices : [{ value: '', label: text().chooseScanner }, ...choices]}
      onChange={(id) => {
        const scanner = known.find((one) => one.id === id);
        if (scanner) scanning.open(scanner, lastUnit(scanner));
      }}
    />
  );
}

/** Has the focus while it is there; then the button that goes on with the pages has it. */
function ScanProgress() {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const dialog = element.current!.closest('dialog')!;
    element.current!.querySelector('button')!.focus();
    return () => {
      // Once it can be used again.
      setTimeout(() => dialog.querySelector<HTMLElement>('[type=submit]')?.focus());
    };
  }, []);
  return (
    <div class="scan-progress in-row" ref={element}>
      <progress aria-label={text().scanning(0)} />
      <span role="status">{text().scanning(scanning.arrived.value)}</span>
      <Button kind="outlined" onClick={scanning.stopScan}>
        {text().stop}
      </Button>
    </div>
  );
}
