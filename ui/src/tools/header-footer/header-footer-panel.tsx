import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import {
  type AppliedHeaderFooter,
  deleteHeaderFooter,
  removeHeaderFooters,
  textSlots,
} from '../../bridge/stamps';
import { failureText } from '../../bridge/failure-text';
import type { OpenDocument } from '../../documents/open-document';
import { typedPages } from '../../pages/pages-field';
import { Button } from '../../widgets/button';
import { attempt } from '../../widgets/notices';
import { changeAnywhere, closePanel, countAnew, entriesOf, withOldNumbers } from './entries';
import { HeaderFooterForm } from './header-footer-form';
import { textOn } from './placing';
import { text } from './texts';
import './header-footer.css';

export function HeaderFooterPanel({ document }: { document: OpenDocument }) {
  const { value, failure } = entriesOf(document);
  /** The id of the entry that is being changed, or "new". */
  const open = useSignal<string | undefined>(undefined);
  const hadEntries = useRef(false);
  // Who turns to another document, or opens one, has not asked to stamp that.
  useEffect(() => closePanel, [document]);

  const entries = value.value;
  const isKnown = entries !== undefined;
  // Whoever has none yet wants to add one.
  useLayoutEffect(() => {
    if (entries?.length === 0) open.value = 'new';
  }, [isKnown]);
  if (!entries) return failure.value ? <p class="failure">{failureText(failure.value)}</p> : null;
  hadEntries.current ||= entries.length > 0;
  const entry = entries.find(({ id }) => id === open.value);
  const close = () => (open.value = undefined);
  if (entry || open.value === 'new') {
    return (
      <HeaderFooterForm
        key={entry?.id}
        document={document}
        entry={entry}
        close={close}
        givenUp={hadEntries.current ? close : closePanel}
      />
    );
  }
  return (
    <>
      {entries.length > 0 ? (
        <Entries document={document} entries={entries} open={(id) => (open.value = id)} />
      ) : (
        // Not the form: its preview would look like what has just been removed.
        <p class="quiet">{text().none}</p>
      )}
      <Button kind="outlined" icon="add" onClick={() => (open.value = 'new')}>
        {entries.length > 0 ? text().another : text().add}
      </Button>
      {entries.length > 1 && (
        <Button
          kind="outlined"
          icon="trash"
          onClick={() => void attempt(removeHeaderFooters, () => removeAll(document))}
        >
          {text().removeAll}
        </Button>
      )}
    </>
  );
}

const removeAll = (document: OpenDocument) =>
  changeAnywhere(document, () => removeHeaderFooters(document.id));

function Entries({ document, entries, open }: {
  document: OpenDocument;
  entries: AppliedHeaderFooter[];
  open: (id: string) => void;
}) {
  const remove = (id: string) =>
    attempt(deleteHeaderFooter, () =>
      changeAnywhere(document, () => deleteHeaderFooter(document.id, { entryId: id })),
    );
  const old = withOldNumbers(entries);
  return (
    <div class="field">
      <span class="field-label">{text().applied}</span>
      <ul class="file-list stamp-list">
        {entries.map(({ id, spec, appliedDate, onPages }) => {
          const count = document.pages.value.length;
          // As they read on the first of their pages.
          const read = (template: string) =>
            textOn(spec.pages[0] ?? 0, count, template, spec.startNumber, appliedDate);
          const words = onPages?.texts ?? textSlots.flatMap((slot) => spec[slot] || []).map(read);
          const name = words.join(' · ') || text().nothing;
          const pages = typedPages(spec.pages, count);
          return (
            <li key={id} data-testid="stamp-entry">
              <div>
                <strong>{name}</strong>
                <span class="quiet">{pages ? text().onPages(pages) : text().allPages}</span>
              </div>
              <Button
                icon="pencil"
                title={text().change(name)}
                testId="stamp-change"
                onClick={() => open(id)}
              />
              <Button
                icon="trash"
                title={text().remove(name)}
                testId="stamp-remove"
                onClick={() => void remove(id)}
              />
            </li>
          );
        })}
      </ul>
      {old.length > 0 && (
        <>
          <p class="quiet">{text().oldNumbers}</p>
          <Button kind="outlined" testId="count-anew" onClick={() => void countAnew(document, old)}>
            {text().countAnew}
          </Button>
        </>
      )}
    </div>
  );
}
