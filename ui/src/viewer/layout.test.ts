import { describe, expect, it } from 'vitest';
import { PageLayout, largestZoomFor, margin, nextZoom, zoomFor } from './layout';

const a4 = { width: 595.276, height: 841.89 };
const a3 = { width: 841.89, height: 1190.55 };

describe('PageLayout', () => {
  const layout = new PageLayout([a4, a3, a4], 1, 1.5, 1000);

  it('places pages on whole screen pixels, one below the other', () => {
    for (const ratio of [1, 1.25, 1.5, 2])
      for (const box of new PageLayout([a4, a3, a4], 1, ratio, 1000).boxes)
        for (const value of Object.values(box))
          expect(value * ratio - Math.round(value * ratio)).toBeCloseTo(0, 6);
    expect(layout.boxes[1]!.top).toBeGreaterThan(layout.boxes[0]!.top + layout.boxes[0]!.height);
  });

  it('centres narrow pages and grows for wide ones', () => {
    expect(layout.width).toBeGreaterThan(1000);
    const [narrow, wide] = layout.boxes;
    expect(narrow!.left + narrow!.width / 2).toBeCloseTo(layout.width / 2, 0);
    expect(wide!.left).toBe(margin);
  });

  it('finds the page at a height', () => {
    const second = layout.boxes[1]!;
    expect(layout.pageAt(-50)).toBe(0);
    expect(layout.pageAt(second.top - 1)).toBe(1);
    expect(layout.pageAt(second.top + second.height - 1)).toBe(1);
    expect(layout.pageAt(second.top + second.height)).toBe(2);
    expect(layout.pageAt(1e9)).toBe(2);
  });
});

describe('zoom', () => {
  const viewport = { width: 1020, height: 700 };

  it('fits a page so that no scroll bar appears', () => {
    const zoom = zoomFor('width', a4, viewport);
    expect(new PageLayout([a4], zoom, 1, viewport.width).width).toBe(viewport.width);
    const whole = new PageLayout([a4], zoomFor('page', a4, viewport), 1, viewport.width);
    expect(whole.height).toBeLessThanOrEqual(viewport.height);
  });

  it('steps from a fitted zoom to the next round one', () => {
    expect(nextZoom(1.13, 1)).toBe(1.25);
    expect(nextZoom(1.13, -1)).toBe(1);
    expect(nextZoom(1, -1)).toBe(0.9);
    expect(nextZoom(6, 1)).toBe(6);
    expect(nextZoom(0.1, -1)).toBe(0.1);
  });

  it('stays where browsers can still scroll', () => {
    const book = Array.from({ length: 20_000 }, () => a4);
    expect(new PageLayout(book, largestZoomFor(book), 1, 1000).height).toBeLessThan(30_500_000);
    expect(largestZoomFor([a4])).toBe(6);
  });
});
