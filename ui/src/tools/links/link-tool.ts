import { effect, signal } from '@preact/signals';
import type { OpenDocument, Page } from '../../documents/open-document';
import { areaBetween } from '../../viewer/area';
import { AreaFrame, areaInMiddle } from '../../viewer/area-frame';
import { followOnPages } from '../../viewer/dragging';
import { type PageLayer, type PageView, addPageLayer } from '../../viewer/layers';
import { clearSelection, pageSelection, select, startPageTool } from '../../viewer/page-tool';
import { type PagePoint, type Rect, putAt } from '../../viewer/places';
import { ThingSelection } from '../../viewer/thing-selection';
import { currentViewer } from '../../viewer/viewer-view';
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
    const removeLayer = addPageLayer(this.#layer);
    const stopTool = startPageTool({
      cursor: 'var(--cursor-crosshair)',
      answers: ['fields', 'tool'],
      press: (point, event) => this.#draw(point, event),
      ended,
    });
    this.#isInUse = true;
    return () => {
      this.#isInUse = false;
      removeLayer();
      stopTool();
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

  reveal({ key, page, rect }: PlacedLink) {
    this.selection.select([key]);
    const index = this.document.pages.peek().findIndex(({ id }) => id === page.id);
    currentViewer.peek()?.reveal(index, rect);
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
    show: (view) => {
      if (view.document !== this.document) return undefined;
      const stopLinks = effect(() => this.#showLinks(view));
      const stopFrames = this.selection.showFrames(view);
      const stopDraft = this.#showDraft(view);
      return () => {
        stopLinks();
        stopFrames();
        stopDraft();
      };
    },
  };

  #showLinks({ viewer, page, element }: PageView) {
    const onPage = this.links.all.value?.filter((link) => link.page.id === page.value.id) ?? [];
    const frames = onPage.map(({ key, url, rect }) => {
      const frame = window.document.createElement('div');
      frame.className = 'link-frame';
      frame.title = url;
      this.selection.attach(viewer, frame, key);
      putAt(frame, rect);
      return frame;
    });
    element.replaceChildren(...frames);
  }

  #showDraft(view: PageView) {
    let frame: AreaFrame | undefined;
    const stop = effect(() => {
      const draft = this.draft.value;
      if (draft?.page.id !== view.page.value.id) {
        frame?.element.remove();
        frame = undefined;
      } else if (frame) {
        frame.area = draft.rect;
      } else {
        frame = new AreaFrame(view, draft.rect, {
          label: text().place,
          smallest,
          changed: (rect) => (this.draft.value = { ...this.draft.peek()!, rect }),
        });
        view.above.append(frame.element);
      }
    });
    return () => {
      stop();
      frame?.element.remove();
    };
  }
}
