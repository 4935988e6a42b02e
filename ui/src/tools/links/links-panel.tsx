import { Fragment } from 'preact';
import { useEffect, useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { onKeys } from '../../actions/keys';
import { failureText } from '../../bridge/failure-text';
import type { OpenDocument } from '../../documents/open-document';
import { clearSelection } from '../../viewer/page-tool';
import { currentViewer } from '../../viewer/viewer-view';
import { Button } from '../../widgets/button';
import { Failure } from '../../widgets/failure';
import { TextField } from '../../widgets/field';
import { closeToolPanel } from '../../workspace/places';
import { LinkTool } from './link-tool';
import type { PlacedLink } from './links';
import { text } from './texts';
import './links.css';

const closePanel = () => closeToolPanel('links');

export function LinksPanel({ document }: { document: OpenDocument }) {
  const tool = useMemo(() => new LinkTool(document), [document]);
  useEffect(() => tool.start(closePanel), [tool]);
  // Who turns to another document, or opens one, has not asked for links there.
  useEffect(() => closePanel, [document]);
  return (
    <>
      {tool.draft.value ? (
        <AddressForm tool={tool} />
      ) : (
        <>
          <p class="quiet">{text().explanation}</p>
          <Button kind="outlined" icon="add" testId="link-new" onClick={() => tool.putInMiddle()}>
            {text().putInMiddle}
          </Button>
        </>
      )}
      <LinkList document={document} tool={tool} />
    </>
  );
}

function AddressForm({ tool }: { tool: LinkTool }) {
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => form.current!.querySelector('input')!.focus(), []);
  // Saving the document ends it as well: the keys are not to go with it.
  useLayoutEffect(() => {
    const element = form.current!;
    return () => {
      if (element.contains(window.document.activeElement)) currentViewer.peek()?.focus();
    };
  }, []);
  const failure = tool.failure.value;

  function end(isKept: boolean) {
    if (isKept) clearSelection();
    else tool.drop();
    currentViewer.peek()?.focus();
  }

  return (
    <form
      ref={form}
      class="link-form in-column"
      onSubmit={(event) => {
        event.preventDefault();
        end(true);
      }}
      onKeyDown={onKeys({ Escape: () => end(true) })}
    >
      <TextField
        label={text().address}
        hint={text().addressHint}
        value={tool.draft.value?.address ?? ''}
        testId="link-address"
        onChange={(address) => tool.type(address)}
      />
      <Failure reason={failure} testId="link-failure" />
      <div class="panel-buttons link-buttons">
        <Button onClick={() => end(false)}>{text().cancel}</Button>
        <Button type="submit" kind="primary" testId="link-add">
          {text().add}
        </Button>
      </div>
    </form>
  );
}

function LinkList({ document, tool }: { document: OpenDocument; tool: LinkTool }) {
  const links = tool.links.all.value;
  const failure = tool.links.failure.value;
  if (failure !== undefined) return <p class="failure">{failureText(failure)}</p>;
  if (!links) return <p class="quiet">{text().loading}</p>;
  if (links.length === 0) return <p class="quiet">{text().none}</p>;
  const numbers = new Map(document.pages.value.map(({ id }, index) => [id, index + 1]));
  return (
    <ul class="link-list" aria-label={text().title} data-testid="links">
      {links.map((link, index) => (
        <Fragment key={link.key}>
          {link.page.id !== links[index - 1]?.page.id && (
            <li class="quiet">{text().page(numbers.get(link.page.id) ?? 0)}</li>
          )}
          <LinkRow tool={tool} link={link} />
        </Fragment>
      ))}
    </ul>
  );
}

function LinkRow({ tool, link }: { tool: LinkTool; link: PlacedLink }) {
  const isSelected = tool.selection.keys.value.has(link.key);
  const remove = () => void tool.remove(link);
  return (
    <li class="link-row" aria-current={isSelected} data-testid="link">
      <button
        type="button"
        class="one-line"
        title={link.url}
        onClick={() => tool.reveal(link)}
        onKeyDown={(event) => {
          if (event.key !== 'Delete' || event.repeat) return;
          // Not for what is selected on the page.
          event.preventDefault();
          remove();
        }}
      >
        {link.url || text().empty}
      </button>
      <Button icon="trash" title={text().remove} onClick={remove} />
    </li>
  );
}
