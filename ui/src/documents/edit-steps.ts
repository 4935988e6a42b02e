import type { DocumentInfo } from '../bridge/documents';
import type { DrawingChange } from '../drawings/drawings';
import type { MarkChange } from '../redaction/mark-changes';
import type { Step } from './history';
import { type Page, newPage } from './page';

interface FormerChoices {
  /** Null where none was typed. */
  info?: DocumentInfo | null;
  drawings?: DrawingChange;
  marks?: MarkChange;
}

interface Former extends FormerChoices {
  content?: { snapshot: KeptBytes; pages: readonly Page[] };
}

/** Brings back former content, information, drawings or marks; what is not named stays. */
export interface EditStep extends Step, Former {
  /** The state of the document that the step leads to. */
  state: number;
}

export function editStep(state: number, former: Former): EditStep {
  const snapshot = former.content?.snapshot;
  return { ...former, state, bytes: snapshot?.memory ?? 0, release: () => snapshot?.release() };
}

/** A step as another page of the window can take it up. */
export interface StepMemory extends FormerChoices {
  state: number;
  snapshot?: KeptBytes;
  /** The `id`s of the pages, where they are not those of the step before it in the list. */
  pages?: readonly number[];
}

/** `present` are the `id`s of the pages as they are now. */
export function stepMemories(steps: readonly EditStep[], present: readonly number[]): StepMemory[] {
  let last = present;
  return steps.map(({ state, content, info, drawings, marks }) => {
    const isSame =
      !content ||
      (content.pages.length === last.length && content.pages.every(({ id }, at) => id === last[at]));
    if (!isSame) last = content.pages.map(({ id }) => id);
    const pages = isSame ? undefined : last;
    return { state, snapshot: content?.snapshot, pages, info, drawings, marks };
  });
}

/** The pages are the same, but with new looks: nobody has their pictures any more. */
export function stepsFromMemory(memories: readonly StepMemory[], present: readonly number[]): EditStep[] {
  let last = present;
  return memories.map(({ state, snapshot, pages, info, drawings, marks }) => {
    last = pages ?? last;
    const page = (id: number): Page => ({ ...newPage({ width: 1, height: 1 }), id });
    const content = snapshot && { snapshot, pages: last.map(page) };
    return editStep(state, { content, info, drawings, marks });
  });
}
