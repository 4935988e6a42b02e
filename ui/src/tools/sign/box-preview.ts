import { type SignatureCard, signatureCard } from '../../bridge/signatures';
import { svgElement } from '../../viewer/layers';
import { loadProgramFonts, programFont } from '../../fonts/program-fonts';
import { notifyFailure } from '../../widgets/notices';
import { boxLanguage, settings, shownName } from './settings';

const gray = (level: number) => `rgb(${Array(3).fill(Math.round(level * 255)).join()})`;

/** With the colours and lines that the signature has in the file. */
function draw({ width, height, margin, split, logo, texts }: SignatureCard) {
  const upwards = svgElement('g', { transform: `matrix(1 0 0 -1 0 ${height})` });
  const frame = { x: 0.3, y: 0.3, width: width - 0.6, height: height - 0.6 };
  upwards.append(
    svgElement('rect', { width, height, fill: gray(0.985) }),
    svgElement('rect', { ...frame, fill: 'none', stroke: gray(0.74), 'stroke-width': 0.6 }),
    ...logo.map((points) => svgElement('polygon', { points: points.join(' '), fill: gray(0.93) })),
  );
  if (split !== null) {
    const line = { x1: split, x2: split, y1: margin, y2: height - margin };
    upwards.append(svgElement('line', { ...line, stroke: gray(0.72), 'stroke-width': 0.6 }));
  }
  const words = texts.map(({ text, isBold, gray: level, size, x, y }) => {
    const line = svgElement('text', {
      x,
      y: height - y,
      fill: gray(level),
      'font-size': size,
      'font-weight': isBold ? 700 : 400,
    });
    line.textContent = text;
    return line;
  });
  return [upwards, ...words];
}

/** Shows in the frame what the signature will show. */
export class BoxPreview {
  readonly element = svgElement('svg', {
    class: 'box-preview',
    'font-family': programFont,
    preserveAspectRatio: 'none',
  });
  #asked = 0;

  constructor() {
    loadProgramFonts().catch(notifyFailure);
  }

  /** In points. Also reads the settings, so that an effect follows them. */
  fit(width: number, height: number) {
    const { reason, place: location } = settings.value;
    const texts = { name: shownName.value, reason, location, language: boxLanguage.value };
    this.#show({ width, height, ...texts }).catch(notifyFailure);
  }

  async #show(wanted: Parameters<typeof signatureCard>[0]) {
    const asked = ++this.#asked;
    const card = await signatureCard(wanted);
    if (asked !== this.#asked) return;
    this.element.setAttribute('viewBox', `0 0 ${card.width} ${card.height}`);
    this.element.replaceChildren(...draw(card));
  }
}
