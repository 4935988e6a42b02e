import { expect, it } from 'vitest';
import { removePaper } from './see-through';

const pixels = (...colours: number[][]) => new Uint8ClampedArray(colours.flatMap((one) => [...one, 255]));

it('keeps the ink of a signature and nothing of its paper, also in the shadow', () => {
  const picture = pixels([250, 250, 248], [20, 40, 140], [135, 145, 195], [168, 164, 150], [15, 25, 90]);
  const light = [250, 250, 250];
  const shadow = [170, 165, 150];
  expect(removePaper(picture, pixels(light, light, light, shadow, shadow))).toBe(true);
  const covers = [...picture].filter((_, at) => at % 4 === 3);
  expect(covers[0]).toBe(0);
  expect(covers[1]).toBe(255);
  expect(covers[3]).toBe(0);
  expect(covers[4]).toBe(255);
  expect([...picture.slice(4, 7)]).toEqual([20, 40, 140]);
});

it('leaves a dark picture and an empty sheet alone', () => {
  const night = pixels([20, 20, 30], [60, 50, 40]);
  expect(removePaper(night, pixels([40, 40, 40], [40, 40, 40]))).toBe(false);
  const sheet = pixels([250, 250, 250]);
  expect(removePaper(sheet, sheet.slice())).toBe(false);
});
