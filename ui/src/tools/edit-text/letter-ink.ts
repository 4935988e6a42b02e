/** In ems from the letter's origin. */
interface Ink {
  left: number;
  right: number;
}

const em = 100;
const origin = em;
const canvas = document.createElement('canvas');
canvas.width = 4 * em;
canvas.height = 2 * em;
const drawing = canvas.getContext('2d', { willReadFrequently: true })!;
const known = new Map<string, Ink>();

/**
 * Where the ink of a letter begins and ends. The web view's own measure includes the room beside it,
 * which would come out of the blanks of a short text: so it is drawn and looked at.
 */
export function inkOf(letter: string, family: string): Ink {
  const key = `${family}/${letter}`;
  let ink = known.get(key);
  if (!ink) known.set(key, (ink = draw(letter, family)));
  return ink;
}

function draw(letter: string, family: string): Ink {
  const { width, height } = canvas;
  drawing.clearRect(0, 0, width, height);
  drawing.font = `${em}px ${family}`;
  drawing.fillText(letter, origin, 1.4 * em);
  const { data } = drawing.getImageData(0, 0, width, height);
  let [left, right] = [width, 0];
  for (let pixel = 0; pixel < width * height; pixel++) {
    if (data[pixel * 4 + 3]! < 128) continue;
    left = Math.min(left, pixel % width);
    right = Math.max(right, (pixel % width) + 1);
  }
  if (left >= right) return { left: 0, right: drawing.measureText(letter).width / em };
  return { left: (left - origin) / em, right: (right - origin) / em };
}
