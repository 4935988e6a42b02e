import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { HiddenCategory, HiddenFinding } from '../../bridge/redaction';
import type { OpenDocument } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import { showDialog } from '../../widgets/dialog';
import { Failure } from '../../widgets/failure';
import { CheckField } from '../../widgets/field';
import { Icon } from '../../widgets/icon';
import { TaskDialog } from '../../widgets/task-dialog';
import { describeFinding } from './found-texts';
import { mayRefuse, readHidden, removeFound } from './removing';
import { text } from './texts';
import './hidden-information.css';

export const showHiddenInformation = (document: OpenDocument) =>
  showDialog<void>((close) => <HiddenDialog document={document} close={close} />);

/** For what is new to read, when the button that had the focus has nothing more to do. */
const takeFocus = (element: HTMLElement | null) => element?.focus();

const canGo = ({ count, removable }: HiddenFinding) => count > 0 && removable;

/** Readers find their way with them, and who cannot see a picture has it described. */
const forReaders: readonly HiddenCategory[] = ['bookmarks', 'descriptions'];
const isTickedFirst = (finding: HiddenFinding) =>
  canGo(finding) && !forReaders.includes(finding.category);

function HiddenDialog({ document, close }: { document: OpenDocument; close: () => void }) {
  const report = useSignal<readonly HiddenFinding[] | undefined>(undefined);
  const failure = useSignal<unknown>(undefined);
  const ticked = useSignal<ReadonlySet<HiddenCategory>>(new Set());
  /** Without which the others may go after a refusal. */
  const kept = useSignal<readonly HiddenCategory[]>([]);
  const removed = useSignal<readonly HiddenCategory[]>([]);

  async function read() {
    const findings = await readHidden(document);
    report.value = findings;
    return findings;
  }
  useEffect(() => {
    const reading = read();
    document.keepOpenFor(reading);
    reading.then(
      (findings) => (ticked.value = new Set(findings.filter(isTickedFirst).map(({ category }) => category))),
      (reason) => (failure.value = reason),
    );
  }, []);

  async function remove() {
    const categories = [...ticked.peek()];
    kept.value = [];
    try {
      await removeFound(document, categories);
    } catch (reason) {
      const refused = categories.filter((category) => mayRefuse(reason, category));
      // The rest can go without them.
      if (refused.length < categories.length) tick((kept.value = refused), false);
      throw reason;
    }
    ticked.value = new Set();
    removed.value = [...removed.peek(), ...categories];
    await read();
    return false;
  }

  const reasonToKeep = whyNotChanged(document);
  const found = (report.value ?? []).filter(({ count }) => count > 0);
  const removable = new Set(found.filter(canGo).map(({ category }) => category));
  const gone = removed.value.filter((category) => !removable.has(category));
  const mayRemove = !reasonToKeep && removable.size > 0;
  const mayFindSome = !reasonToKeep && !report.value && failure.value === undefined;
  const tick = (categories: Iterable<HiddenCategory>, isTicked: boolean) => {
    const next = new Set(ticked.peek());
    for (const category of categories) isTicked ? next.add(category) : next.delete(category);
    ticked.value = next;
  };

  return (
    <TaskDialog
      title={text().title}
      size="large"
      confirm={mayRemove || mayFindSome ? text().remove : undefined}
      canConfirm={mayRemove && ticked.value.size > 0}
      dismiss={text().close}
      isForGood
      document={document}
      run={remove}
      close={close}
    >
      {gone.length > 0 && <Gone categories={gone} />}
      <Failure reason={failure.value} />
      {!report.value && failure.value === undefined && (
        <p class="hidden-reading in-row" role="status">
          {text().reading}
          <progress aria-label={text().reading} />
        </p>
      )}
      {report.value && found.length === 0 && (
        <p role="status" data-testid="hidden-nothing">
          {gone.length > 0 ? text().nothingLeft : text().nothing}
        </p>
      )}
      {found.length > 0 && reasonToKeep && <p>{reasonToKeep}</p>}
      {mayRemove && (
        <div class="hidden-all">
          <CheckField
            label={text().all}
            value={ticked.value.size === removable.size}
            onChange={(isTicked) => tick(removable, isTicked)}
          />
          <p class="quiet hidden-remark">{text().explanation}</p>
        </div>
      )}
      {found.length > 0 && (
        <ul class="hidden-findings" data-testid="hidden-findings">
          {(report.value ?? [])
            .filter(({ count, checked }) => count > 0 || !checked)
            .map((finding, index) => (
              <Finding
                key={index}
                finding={finding}
                isTicked={ticked.value.has(finding.category)}
                onTick={mayRemove && canGo(finding) ? (is) => tick([finding.category], is) : undefined}
              />
            ))}
        </ul>
      )}
      {kept.value.length > 0 && (
        <p>{text().unticked(kept.value.map((category) => text().categories[category]).join(', '))}</p>
      )}
    </TaskDialog>
  );
}

function Gone({ categories }: { categories: readonly HiddenCategory[] }) {
  return (
    <div
      key={categories.length}
      ref={takeFocus}
      class="hidden-gone in-column"
      role="status"
      tabIndex={-1}
      data-testid="hidden-gone"
    >
      <p>
        <strong>{text().removed}</strong>
      </p>
      <ul>
        {categories.map((category) => (
          <li key={category} class="in-row">
            <Icon name="check" />
            {text().categories[category]}
          </li>
        ))}
      </ul>
      <p class="quiet">{text().undoHint}</p>
    </div>
  );
}

function Finding({ finding, isTicked, onTick }: {
  finding: HiddenFinding;
  isTicked: boolean;
  /** None for what stays. */
  onTick?: (isTicked: boolean) => void;
}) {
  const { category } = finding;
  const { found, remark } = describeFinding(finding);
  const id = `hidden-${category}`;
  return (
    <li data-testid={id}>
      {onTick ? (
        <CheckField label={text().categories[category]} value={isTicked} onChange={onTick} />
      ) : (
        <strong>{text().categories[category]}</strong>
      )}
      <p>{found || text().typedInfo}</p>
      {remark && <p class="quiet">{remark}</p>}
      {category === 'formFields' && onTick && <p class="quiet">{text().fieldsStay}</p>}
    </li>
  );
}
