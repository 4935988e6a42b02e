import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import * as commands from '../../bridge/printing';
import type { PrintSettings, Printer } from '../../bridge/printing';
import { isFailure } from '../../bridge/failure-text';
import type { OpenDocument } from '../../documents/open-document';
import { withRecordedDrawings } from '../../drawings/annotated';
import { formatNumber } from '../../language/language';
import { PagesField, pagesTyped, typedSelection } from '../../pages/pages-field';
import { UnmarkedHint } from '../../signatures/left-behind';
import { Button } from '../../widgets/button';
import { showDialog } from '../../widgets/dialog';
import { listen } from '../../widgets/element';
import { Failure } from '../../widgets/failure';
import { CheckField, ChoiceField, bind, bindOne } from '../../widgets/field';
import { notify } from '../../widgets/notices';
import { NumberField } from '../../widgets/number-field';
import { TaskDialog } from '../../widgets/task-dialog';
import { millimetre, paperLike, papers, printSheets, upright } from './paper';
import './print.css';
import { keepPrinted, lastPrinted } from './settings';
import { SheetPreview } from './sheet-preview';
import { text } from './texts';

export async function showPrintDialog(document: OpenDocument) {
  await document.typed.takeOverAll();
  await document.settled();
  await showDialog<void>((close) => <PrintDialog document={document} close={close} />);
}

function PrintDialog({ document, close }: { document: OpenDocument; close: () => void }) {
  const printers = useSignal<Printer[] | undefined>(undefined);
  const listFailure = useSignal<unknown>(undefined);
  const copyFailure = useSignal<unknown>(undefined);
  const settingsFailure = useSignal<unknown>(undefined);
  const copyId = useSignal<string | undefined>(undefined);
  const lacksTyped = useSignal(false);
  const pages = useSignal(typedSelection(document));
  const copies = useSignal(1);
  const settings = useSignal(lastPrinted.peek());
  const chosenPaper = useSignal<string | undefined>(undefined);
  const ownPaper = useSignal(papers[0]!.name);

  async function refreshPrinters() {
    try {
      printers.value = await commands.listPrinters();
      listFailure.value = undefined;
    } catch (reason) {
      printers.value = [];
      listFailure.value = reason;
    }
  }

  // What is printed is a copy with the drawings in it, and so is what the preview shows.
  useEffect(() => {
    const prepare = async () => {
      lacksTyped.value = !(await document.typed.takeOverAll());
      return (copyId.value = (await withRecordedDrawings(document, commands.preparePrinting)).id);
    };
    const copy = prepare();
    copy.catch((reason: unknown) => (copyFailure.value = reason));
    void refreshPrinters();
    // People come back from the settings of their printers.
    const stopLooking = listen(window, 'focus', () => void refreshPrinters());
    return () => {
      stopLooking();
      void copy.then(commands.endPrinting, () => undefined);
    };
  }, []);

  const choices = settings.value;
  const change = (changed: Partial<typeof choices>) => {
    settings.value = { ...settings.peek(), ...changed };
  };
  const bindChoice = <Name extends keyof typeof choices>(name: Name) => bindOne(choices, change, name);
  const known = printers.value ?? [];
  const printer = known.find(({ name }) => name === choices.printerName) ?? known[0];
  const allPages = document.pages.value;
  const printerName = printer?.name;
  useEffect(() => {
    if (!printerName) return;
    const take = (paper: string) => {
      const known = papers.find(({ name }) => name.toLowerCase() === paper.toLowerCase());
      if (known) ownPaper.value = known.name;
    };
    // It is a suggestion: whoever prints sees the paper, and can choose another.
    commands.printerPaper({ printerName }).then(take, () => undefined);
  }, [printerName]);
  const indices = pagesTyped(pages.value, allPages.length);
  // A cover or a plan may have another size than what is printed.
  const first = upright(allPages[Math.min(...(indices ?? [0]))]!);
  const own = {
    width: choices.customPaperWidth * millimetre,
    height: choices.customPaperHeight * millimetre,
  };
  // Nobody has paper of the size of slides: these begin with what lies in the printer.
  const hasUsualPaper = paperLike(first) !== undefined;
  const paperName =
    chosenPaper.value ??
    (choices.paper === 'document' && !hasUsualPaper ? ownPaper.value : choices.paper);
  const paper =
    paperName === 'custom'
      ? upright(own)
      : (papers.find(({ name }) => name === paperName)?.size ?? first);
  const inOrder = indices?.toSorted((a, b) => (choices.isReversed ? b - a : a - b));
  const sheets = printSheets(inOrder ?? [], allPages, paper);

  async function print() {
    if (!printer || !copyId.value) return false;
    // Printers know paper by its name better than by its size.
    const preset = paperName === 'custom' ? undefined : paperLike(paper);
    const job: PrintSettings = {
      ...choices,
      copies: copies.value,
      printerName: printer.name,
      paperMode: preset ? 'preset' : paperName === 'custom' ? 'custom' : 'pdf',
      paperPreset: preset?.name ?? '',
      customPaperWidth: Math.min(choices.customPaperWidth, choices.customPaperHeight),
      customPaperHeight: Math.max(choices.customPaperWidth, choices.customPaperHeight),
    };
    const name = document.name;
    try {
      await commands.printDocument(copyId.value, job, sheets, name);
    } catch (reason) {
      // A service that has gone is told as a printer that does not exist.
      await refreshPrinters();
      if (listFailure.value !== undefined) return false;
      throw reason;
    }
    keepPrinted({ ...choices, paper: chosenPaper.value ?? choices.paper });
    notify((printer.isOnline ? text().sent : text().waits)(name, printer.name));
    return true;
  }

  const documentPaper =
    paperLike(first)?.label ??
    `${formatNumber(first.width / millimetre)} × ${formatNumber(first.height / millimetre)} mm`;
  return (
    <TaskDialog
      title={text().dialogTitle(document.name)}
      size="large"
      confirm={text().title}
      canConfirm={printer !== undefined && copyId.value !== undefined && sheets.length > 0}
      document={document}
      run={print}
      close={close}
    >
      <div class="print-layout">
        <div class="print-fields in-column">
          <Failure reason={copyFailure.value} />
          {lacksTyped.value && <Failure reason={text().withoutTyped} />}
          <UnmarkedHint document={document} />
          {/* In one element, so that what has the focus below is not moved when they arrive. */}
          <div class="print-printer in-column">
            {printer ? (
              <ChoiceField
                label={text().printer}
                testId="print-printer"
                value={printer.name}
                choices={known.map(({ name, isOnline, status }) => ({
                  value: name,
                  label: !isOnline
                    ? text().isPaused(name)
                    : status === 'Printing'
                      ? text().isBusy(name)
                      : name,
                }))}
                onChange={(printerName) => change({ printerName })}
              />
            ) : listFailure.value !== undefined ? (
              <Failure
                reason={isFailure(listFailure.value, 'NoPrintService') ? text().noService : listFailure.value}
              />
            ) : (
              <p>{printers.value ? text().noPrinter : text().looking}</p>
            )}
            {printer?.isOnline === false && <p class="field-hint">{text().pausedHint}</p>}
          </div>
          <div class="print-pages">
            <PagesField {...bind(pages)} pageCount={allPages.length} testId="print-pages" />
            {allPages.length > 1 && (
              <Button onClick={() => (pages.value = String(document.currentPage.peek() + 1))}>
                {text().thisPage}
              </Button>
            )}
          </div>
          <div class="fields-in-row">
            <NumberField
              label={text().copies}
              {...bind(copies)}
              min={1}
              max={999}
              testId="print-copies"
            />
            <ChoiceField
              label={text().sides}
              choices={[
                { value: 'simplex', label: text().oneSided },
                { value: 'longEdge', label: text().longEdge },
                { value: 'shortEdge', label: text().shortEdge },
              ]}
              {...bindChoice('duplexMode')}
            />
          </div>
          <div class="fields-in-row">
            <ChoiceField
              label={text().colours}
              choices={[
                { value: 'color', label: text().colour },
                { value: 'grayscale', label: text().grey },
              ]}
              {...bindChoice('colorMode')}
            />
            <ChoiceField
              label={text().quality}
              value={String(choices.qualityDpi)}
              choices={[
                { value: '150', label: text().draft },
                { value: '300', label: text().normal },
                { value: '600', label: text().best },
              ]}
              onChange={(dpi) => change({ qualityDpi: Number(dpi) })}
            />
          </div>
          <ChoiceField
            label={text().paper}
            testId="print-paper"
            value={paperName}
            choices={[
              { value: 'document', label: text().likeDocument(documentPaper) },
              ...papers.map(({ name, label }) => ({ value: name, label })),
              { value: 'custom', label: text().ownSize },
            ]}
            onChange={(value) => (chosenPaper.value = value)}
          />
          {paperName === 'custom' && (
            <div class="fields-in-row">
              <NumberField label={text().width} {...bindChoice('customPaperWidth')} min={20} max={2000} digits={1} />
              <NumberField label={text().height} {...bindChoice('customPaperHeight')} min={20} max={2000} digits={1} />
            </div>
          )}
          <CheckField label={text().collate} disabled={copies.value === 1} {...bindChoice('collate')} />
          <CheckField label={text().reverse} {...bindChoice('isReversed')} />
          <div>
            <Button
              kind="outlined"
              onClick={() => {
                settingsFailure.value = undefined;
                commands.openPrinterSettings({ printerName: printer?.name ?? '' }).catch(
                  (reason: unknown) => (settingsFailure.value = reason),
                );
              }}
            >
              {text().printerSettings}
            </Button>
          </div>
          <Failure reason={settingsFailure.value} />
        </div>
        <SheetPreview
          copyId={copyId.value}
          sheets={copyFailure.value === undefined ? sheets : []}
          pages={allPages}
          isGrey={choices.colorMode === 'grayscale'}
          isTwoSided={choices.duplexMode !== 'simplex'}
        />
      </div>
    </TaskDialog>
  );
}
