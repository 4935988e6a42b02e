import type { OpenDocument } from '../documents/open-document';
import { type SideTab, documentLines, sideTabs } from '../tools/tool';
import { followPointer } from '../widgets/follow-pointer';
import { Icon } from '../widgets/icon';
import { keepFocusOnPages } from './keep-focus';
import { LoadedPart } from './loaded-part';
import { isPagesPanelLarge, openTab, setSideWidth, showTab, sideWidth } from './places';
import { text } from './texts';

export function LeftSide({ document }: { document: OpenDocument }) {
  const open = sideTabs().find(({ name }) => name === openTab.value);
  return (
    <>
      <nav class="rail left in-column" aria-label={text().sides} onMouseDown={keepFocusOnPages}>
        {sideTabs().map(({ name, title, icon }) => (
          <button
            key={name}
            type="button"
            title={title()}
            aria-pressed={name === openTab.value}
            data-testid={`side-${name}`}
            onClick={() => showTab(name === openTab.value ? undefined : name)}
          >
            <Icon name={icon} />
            <span>{title()}</span>
          </button>
        ))}
      </nav>
      {open && <SidePanel tab={open} document={document} />}
    </>
  );
}

function SidePanel({ tab, document }: { tab: SideTab; document: OpenDocument }) {
  const isLarge = isPagesPanelLarge.value && tab.name === 'pages';
  const lines = isLarge ? documentLines().filter(({ isOverPages }) => isOverPages) : [];
  return (
    <section
      class={`side-panel ${isLarge ? 'large' : ''}`}
      style={isLarge ? undefined : { width: `${sideWidth.value}px` }}
      aria-label={tab.title()}
    >
      {lines.map(({ load }, index) => (
        <LoadedPart key={index} load={load} document={document} />
      ))}
      <LoadedPart key={tab.name} load={tab.loadPanel} document={document} />
      {!isLarge && <WidthHandle />}
    </section>
  );
}

function WidthHandle() {
  const width = sideWidth.value;
  function drag(start: PointerEvent) {
    followPointer((event) => setSideWidth(width + event.clientX - start.clientX));
  }

  const steps: Record<string, number> = { ArrowLeft: -16, ArrowRight: 16 };
  return (
    <div
      class="width-handle"
      role="separator"
      aria-orientation="vertical"
      aria-label={text().width}
      aria-valuenow={width}
      tabIndex={0}
      onPointerDown={drag}
      onKeyDown={({ key }) => steps[key] && setSideWidth(width + steps[key])}
    />
  );
}
