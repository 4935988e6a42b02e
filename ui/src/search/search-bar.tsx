import { useLayoutEffect, useRef } from 'preact/hooks';
import { onKeys } from '../actions/keys';
import type { OpenDocument } from '../documents/open-document';
import { whyNotChanged } from '../signatures/signed';
import { Button } from '../widgets/button';
import { CheckField, bindOne } from '../widgets/field';
import { Icon } from '../widgets/icon';
import { attempt } from '../widgets/notices';
import { openTab, showTab } from '../workspace/places';
import { showTool } from '../workspace/use-tool';
import { focusPages } from '../workspace/keep-focus';
import { replaceEverywhere, replacePresent } from './replacing';
import { type Search, searchIn } from './search';
import { text } from './texts';
import { useWordsAround } from './words-around';
import './search.css';

export function SearchBar({ document }: { document: OpenDocument }) {
  const search = searchIn(document);
  if (!search.isOpen.value) return null;
  return (
    <search class="search-bar in-column" onKeyDown={onKeys({ Escape: () => close(search) })}>
      <SearchRow search={search} />
      {search.isReplacing.value && <ReplaceRow search={search} />}
      <Note search={search} />
    </search>
  );
}

function close(search: Search) {
  void attempt(search, () => search.close());
  focusPages();
}

/** Has the focus whenever the bar was asked for, with its words selected. */
function useFocus(search: Search, name: 'words' | 'replacement') {
  const field = useRef<HTMLInputElement>(null);
  const asked = search.focused.value;
  // Before the next key, however long the window takes to show it.
  useLayoutEffect(() => {
    if (asked.field !== name) return;
    field.current?.focus();
    field.current?.select();
  }, [asked]);
  return field;
}

function onWordsKey(event: KeyboardEvent, search: Search) {
  if (event.key === 'Enter') search.step(event.shiftKey ? -1 : 1);
  if (event.key !== 'Tab' || event.shiftKey || !search.isReplacing.peek()) return;
  // From what is searched for to what shall stand there; the buttons between them are behind Shift+Tab.
  event.preventDefault();
  search.focused.value = { field: 'replacement' };
}

function SearchRow({ search }: { search: Search }) {
  const field = useFocus(search, 'words');
  const query = search.query.value;
  return (
    <div class="search-row in-row">
      <label class="search-field">
        <Icon name="search" />
        <input
          ref={field}
          value={query.words}
          aria-label={text().search}
          placeholder={text().search}
          autocomplete="off"
          spellcheck={false}
          data-testid="search-words"
          onInput={(event) => search.ask({ words: event.currentTarget.value })}
          onKeyDown={(event) => onWordsKey(event, search)}
        />
        <Status search={search} />
      </label>
      <Button icon="up" title={`${text().previous} (Shift+F3)`} onClick={() => search.step(-1)} />
      <Button icon="down" title={`${text().next} (F3)`} onClick={() => search.step(1)} />
      <CheckField label={text().matchCase} {...bindOne(query, search.ask, 'matchCase')} />
      <CheckField label={text().wholeWord} {...bindOne(query, search.ask, 'wholeWord')} />
      <div class="search-ends">
        <Button
          icon="replace"
          title={`${text().replace} (Ctrl+H)`}
          pressed={search.isReplacing.value}
          onClick={() => search.switchReplacing()}
        />
        <Button
          icon="list"
          title={text().list}
          pressed={openTab.value === 'search'}
          testId="search-list"
          onClick={() => showTab(openTab.value === 'search' ? 'pages' : 'search')}
        />
        <Button icon="close" title={text().close} onClick={() => close(search)} />
      </div>
    </div>
  );
}

function Status({ search }: { search: Search }) {
  const results = search.results.value;
  const isFound = results !== undefined && results.count > 0;
  const around = useWordsAround(search.document, results, search.index.value);
  const isMissing = results !== undefined && !isFound && !search.hasReplaced.value;
  const place = isFound && text().count(search.index.value + 1, results.count);
  return (
    <span
      class={`search-status ${isMissing ? 'nothing' : ''}`}
      role="status"
      aria-label={place && around ? `${place}: ${around.before}${around.found}${around.after}` : undefined}
      data-testid="search-status"
    >
      {place}
      {isMissing && text().notFound}
    </span>
  );
}

/** What people may wonder about. */
function Note({ search }: { search: Search }) {
  const passed = search.passed.value;
  const note = search.isWithoutText.value
    ? text().withoutText
    : passed && (passed === 'end' ? text().fromStart : text().fromEnd);
  if (!note) return null;
  return (
    <div class="search-note in-row">
      <p class="quiet" role="status">{note}</p>
      {search.isWithoutText.value && !whyNotChanged(search.document) && (
        <Button onClick={() => showTool('recognize-text')}>{text().recognize}</Button>
      )}
    </div>
  );
}

function ReplaceRow({ search }: { search: Search }) {
  const field = useFocus(search, 'replacement');
  const reason = whyNotChanged(search.document);
  const isOff = reason !== undefined || !search.present.value;
  const replace = (run: typeof replacePresent) => search.inTurn(() => attempt(run, () => run(search)));
  return (
    <div class="search-row in-row">
      <label class="search-field">
        <Icon name="replace" />
        <input
          ref={field}
          value={search.replacement.value}
          aria-label={text().replacement}
          placeholder={text().replacement}
          autocomplete="off"
          spellcheck={false}
          readOnly={reason !== undefined}
          data-testid="replace-words"
          onInput={(event) => (search.replacement.value = event.currentTarget.value)}
          onKeyDown={({ key }) => key === 'Enter' && !isOff && replace(replacePresent)}
        />
      </label>
      <Button kind="outlined" disabled={isOff} testId="replace" onClick={() => replace(replacePresent)}>
        {text().replace}
      </Button>
      <Button
        kind="outlined"
        disabled={isOff}
        testId="replace-all"
        onClick={() => replace(replaceEverywhere)}
      >
        {text().replaceAll}
      </Button>
      {reason && <p class="quiet">{reason}</p>}
    </div>
  );
}
