import { signal } from '@preact/signals';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { newPage } from '../documents/open-document';
import { addPageLayer } from './layers';
import {
  activeTool,
  endOneThing,
  isSilent,
  pageCommand,
  pageSelection,
  pointer,
  select,
  startPageTool,
} from './page-tool';
import { type Thing, ThingSelection } from './thing-selection';

afterEach(() => {
  while (endOneThing());
});

describe('the active tool', () => {
  it('is the only one, and tells the former that it has ended', () => {
    const former = { ended: vi.fn() };
    const next = { ended: vi.fn() };
    const stopFormer = startPageTool(former);
    const stopNext = startPageTool(next);
    expect(former.ended).toHaveBeenCalledOnce();
    stopFormer();
    expect(activeTool.value).toBe(next);
    stopNext();
    expect(activeTool.value).toBe(pointer);
    expect(next.ended).not.toHaveBeenCalled();
  });

  it('silences the layers that it does not name', () => {
    expect(isSilent('fields', pointer)).toBe(false);
    expect(isSilent('fields', {})).toBe(true);
    expect(isSilent('tool', {})).toBe(false);
    expect(isSilent('marks', { answers: ['marks'] })).toBe(false);
  });

  it('ends by Escape after its selection, one thing at a time', () => {
    const tool = { ended: vi.fn() };
    const clear = vi.fn();
    startPageTool(tool);
    select({ clear });
    expect(endOneThing()).toBe(true);
    expect(clear).toHaveBeenCalledOnce();
    expect(tool.ended).not.toHaveBeenCalled();
    expect(endOneThing()).toBe(true);
    expect(tool.ended).toHaveBeenCalledOnce();
    expect(endOneThing()).toBe(false);
  });
});

describe('keys on the page', () => {
  it('go to the selection, then to the tool, then to the topmost layer that answers', () => {
    const command = (name: string) => ({ copy: () => name });
    const layers = (['text', 'fields'] as const).map((kind) =>
      addPageLayer({ kind, show() {}, commands: command(kind) }),
    );
    expect(pageCommand('copy')?.()).toBe('fields');
    startPageTool({ answers: ['text'] });
    expect(pageCommand('copy')?.()).toBe('text');
    startPageTool(command('tool'));
    expect(pageCommand('copy')?.()).toBe('tool');
    select({ clear() {}, ...command('selection') });
    expect(pageCommand('copy')?.()).toBe('selection');
    for (const remove of layers) remove();
    endOneThing();
    endOneThing();
    expect(pageCommand('copy')).toBeUndefined();
  });
});

describe('things on pages', () => {
  const pages = [newPage({ width: 100, height: 200 }), newPage({ width: 100, height: 100 })];
  const thing = (key: string, page: number, x: number): Thing<string> => ({
    key,
    page: pages[page]!,
    rect: { x, y: 0.5, width: 0.1, height: 0.1 },
  });

  function someThings() {
    const all = signal([thing('a', 0, 0.1), thing('b', 0, 0.8), thing('c', 1, 0)]);
    const remove = vi.fn();
    const selection = new ThingSelection<string>({
      all: () => all.value,
      label: (key) => key,
      place: (moved) => {
        all.value = all.value.map((old) => moved.find(({ key }) => key === old.key) ?? old);
      },
      delete: remove,
    });
    return { all, remove, selection };
  }

  it('are moved together by points, until the first comes to an edge', () => {
    const { all, selection } = someThings();
    selection.select(['a', 'b']);
    pageCommand('move')?.(1, -1, false);
    expect(all.value[0]!.rect.x).toBeCloseTo(0.11);
    expect(all.value[0]!.rect.y).toBeCloseTo(0.495);
    pageCommand('move')?.(1, 0, true);
    expect(all.value.map(({ rect }) => rect.x)).toEqual([
      expect.closeTo(0.2),
      expect.closeTo(0.9),
      0,
    ]);
  });

  it('are one selection beside others', () => {
    const { remove, selection } = someThings();
    selection.select(['a']);
    pageCommand('selectAll')?.();
    pageCommand('delete')?.();
    expect(remove).toHaveBeenCalledWith(['a', 'b']);
    select({ clear() {} });
    expect(selection.keys.value.size).toBe(0);
    expect(pageCommand('delete')).toBeUndefined();
    selection.select(['c']);
    selection.select([]);
    expect(pageSelection.value).toBeUndefined();
  });
});
