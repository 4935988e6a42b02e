import { effect, signal } from '@preact/signals';
import type { OpenDocument, Page } from '../../documents/open-document';
import { areaBetween } from '../../viewer/area';
import { areaInMiddle, showArea } from '../../viewer/area-frame';
import { followOnPages } from '../../viewer/dragging';
import { type PageLayer, type PageView } from '../../viewer/layers';
import { clearSelection, pageSelection, select, startPageTool } from '../../viewer/page-tool';
import { type PagePoint, type Rect, elementAt } from '../../viewer/places';
import { ThingSelection } from '../../viewer/thing-selection';
import { currentViewer, showPlace } from '../../viewer/viewer-view';
import { attempt, notifyFailure } from '../../widgets/notices';
import { completeAddress } from './address';
import { type PlacedLink, linksOf } from './links';
import { text } from './texts';
import './links.css';

/** In points; a smaller frame was no more than a click. */
const smallest = 6;
/** Of a frame that is not drawn but put on the page, in points. */
const usual = { width: 160, height: 24 };

/** Names what is typed among the texts of the document. */
const field = 'link';

interface NewLink {
  page: Page;
  rect: Rect;
  /** As far as it is typed. */
  address: string;
}

/** What the link tool works on, as long as its panel is open. */
export class LinkTool {
  /** Drawn, and no link as yet. */
  readonly draft = signal<NewLink | undefined>(undefined);
  /** Why the last one could not be made. */
  readonly failure = signal<unknown>(undefined);
  readonly links;
  readonly selection;

  #isInUse = false;

  constructor(private document: OpenDocument) {
    this.links = linksOf(document);
    const all = () => this.links.all.value ?? [];
    const find = (key: string) => all().find((link) => link.key === key);
    this.selection = new ThingSelection<string>({
      all,
      label: (key) => text().linkTo(find(key)?.url ?? ''),
      delete: (keys) => this.remove(...keys.flatMap((key) => find(key) ?? [])),
      hasFixedSize: () => true,
    });
  }

  /** Answers how to end it. */
  start(ended: () => void) {
    const stop = startPageTool({
      cursor: 'var(--cursor-crosshair)',
      layer: this.#layer,
      answers: ['fields', 'tool'],
      press: (point, event) => this.#draw(point, event),
      ended,
    });
    this.#isInUse = true;
    return () => {
      this.#isInUse = false;
      stop();
    };
  }

  /** For those who use no pointer: arrows move the frame from there. */
  putInMiddle() {
    const middle = areaInMiddle(currentViewer.peek()!, usual);
    if (middle) this.#show({ ...middle, address: '' });
  }

  type(address: string) {
    this.#show({ ...this.draft.peek()!, address });
  }

  /** It goes, and what is typed with it. */
  drop() {
    this.type('');
    clearSelection();
  }

  remove(...links: PlacedLink[]) {
    return attempt(this, async () => {
      await this.links.remove(links);
      // Others have taken their numbers.
      clearSelection();
    });
  }

  reveal(link: PlacedLink) {
    this.selection.select([link.key]);
    showPlace(this.document, link);
  }

  /**
   * It is what is selected: Enter, Escape or another press on the page end it. With an address the
   * document counts as changed, and saving ends it too.
   */
  #show(draft: NewLink) {
    if (!draft.address) this.failure.value = undefined;
    select(this.#draftSelection);
    this.draft.value = draft;
    const { typed } = this.document;
    if (draft.address.trim()) typed.set(field, draft.address, () => this.#keep());
    else if (typed.isWaiting(field)) typed.forget(field);
  }

  #draftSelection = {
    clear: () => {
      void this.document.typed.takeOver(field);
      this.draft.value = undefined;
    },
  };

  /** With an address it becomes a link, however it is left. One that cannot be is shown again. */
  async #keep() {
    const draft = this.draft.peek()!;
    if (pageSelection.peek() === this.#draftSelection) clearSelection();
    this.failure.value = undefined;
    try {
      await this.links.add(draft.page, draft.rect, completeAddress(draft.address));
      return true;
    } catch (failure) {
      // Not in place of the next one, if that is being typed by now.
      if (this.#isInUse && !this.#hasAddress) {
        this.failure.value = failure;
        this.#show(draft);
      } else {
        notifyFailure(failure, this, this.document);
      }
      return false;
    }
  }

  get #hasAddress() {
    return this.document.typed.isWaiting(field);
  }

  #draw(start: PagePoint, event: PointerEvent) {
    clearSelection();
    const { page } = start;
    const move = (point: PagePoint) => {
      // The one before has come back, refused.
      if (!this.#hasAddress) this.#show({ page, rect: areaBetween(start, point), address: '' });
    };
    const end = (isReleased: boolean) => {
      const rect = this.draft.peek()?.rect;
      const isDrawn =
        rect && rect.width * page.width >= smallest && rect.height * page.height >= smallest;
      if (!isReleased || !isDrawn) clearSelection();
    };
    followOnPages(currentViewer.peek()!, event, { move, end }, page);
  }

  #layer: PageLayer = {
    kind: 'tool',
    show: (view) =>
      view.document === this.document
        ? [
            effect(() => this.#showLinks(view)),
            this.selection.showFrames(view),
            showArea(view, () => this.draft.value, {
              label: text().place,
              smallest,
              changed: (rect) => (this.draft.value = { ...this.draft.peek()!, rect }),
            }),
          ]
        : undefined,
  };

  #showLinks({ viewer, page, element }: PageView) {
    const onPage = this.links.all.value?.filter((link) => link.page.id === page.value.id) ?? [];
    const frames = onPage.map(({ key, url, rect }) => {
      const frame = elementAt(rect, 'link-frame');
      frame.title = url;
      this.selection.attach(viewer, frame, key);
      return frame;
    });
    element.replaceChildren(...frames);
  }
}
