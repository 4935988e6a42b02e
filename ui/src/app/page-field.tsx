import { useSignal } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { goToPage } from '../viewer/viewer-view';
import { Button } from '../widgets/button';
import { focusPages } from '../workspace/keep-focus';
import { text } from './texts';

const pageFieldId = 'page-number';

/** With its number selected, so that typing replaces it. */
export function focusPageField() {
  const field = document.getElementById(pageFieldId) as HTMLInputElement | null;
  field?.focus();
  field?.select();
}

export function PageField({ document }: { document: OpenDocument }) {
  /** What is being typed; until then the field follows the view. */
  const typed = useSignal<string | undefined>(undefined);
  const count = document.pages.value.length;
  const current = document.currentPage.value;

  function go() {
    const number = Number.parseInt(typed.value ?? '', 10);
    typed.value = undefined;
    if (number) goToPage(document, number - 1);
  }

  return (
    <form
      class="page-field in-row"
      onSubmit={(event) => {
        event.preventDefault();
        go();
        focusPages();
      }}
    >
      <Button
        icon="up"
        title={text().previousPage}
        disabled={current === 0}
        onClick={() => goToPage(document, current - 1)}
      />
      <Button
        icon="down"
        title={text().nextPage}
        disabled={current >= count - 1}
        onClick={() => goToPage(document, current + 1)}
      />
      <input
        id={pageFieldId}
        value={typed.value ?? String(current + 1)}
        size={Math.max(String(count).length, 2)}
        inputMode="numeric"
        aria-label={text().pageNumber}
        data-testid="page-number"
        // The click that brings the focus would place the caret and undo the selection.
        onMouseDown={(event) => {
          if (event.currentTarget === window.document.activeElement) return;
          event.preventDefault();
          focusPageField();
        }}
        onFocus={(event) => event.currentTarget.select()}
        // Before it leads back to the page, which takes over what is typed.
        onKeyDown={(event) => event.key === 'Escape' && (typed.value = undefined)}
        onInput={(event) => (typed.value = event.currentTarget.value)}
        onBlur={go}
      />
      <span data-testid="page-count">{text().ofPages(count)}</span>
    </form>
  );
}
