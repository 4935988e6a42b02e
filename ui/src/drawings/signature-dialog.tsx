import { useSignal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { type PictureFile, choosePicture } from '../files/picture-file';
import { Button } from '../widgets/button';
import { Answers } from '../widgets/confirm';
import { Dialog, showDialog } from '../widgets/dialog';
import { newCanvas } from '../widgets/element';
import { followPointer } from '../widgets/follow-pointer';
import { attempt } from '../widgets/notices';
import { withoutPaper } from './see-through';
import { text } from './texts';

/** In pixels of the picture; sharp in print at the size in which signatures are placed. */
const size = { width: 1200, height: 480 };
const thickness = 8;
/** What is less opaque cannot be seen. */
const faintest = 20;

export function askForSignature() {
  return showDialog<PictureFile>((close) => <SignatureDialog close={close} />);
}

function SignatureDialog({ close }: { close: (picture?: PictureFile) => void }) {
  const pad = useRef<HTMLCanvasElement>(null);
  const hasInk = useSignal(false);

  function begin(start: PointerEvent) {
    if (start.button !== 0) return;
    start.preventDefault();
    const canvas = pad.current!;
    const context = canvas.getContext('2d')!;
    context.lineWidth = thickness;
    context.lineCap = context.lineJoin = 'round';
    context.strokeStyle = '#16317d';
    const at = ({ clientX, clientY }: PointerEvent) => {
      const { left, top, width, height } = canvas.getBoundingClientRect();
      return [((clientX - left) / width) * size.width, ((clientY - top) / height) * size.height] as const;
    };
    let last = at(start);
    const drawTo = (point: readonly [number, number]) => {
      context.beginPath();
      context.moveTo(...last);
      context.lineTo(...point);
      context.stroke();
      last = point;
    };
    drawTo(last);
    hasInk.value = true;
    followPointer((event) => drawTo(at(event)));
  }

  async function takeFile() {
    const picture = await choosePicture();
    if (picture) close(inkOf(withoutPaper(picture.pixels)));
  }

  function clear() {
    pad.current!.getContext('2d')!.clearRect(0, 0, size.width, size.height);
    hasInk.value = false;
  }

  return (
    <Dialog
      title={text().signature}
      onSubmit={() => hasInk.value && close(inkOf(pad.current!))}
      onDismiss={close}
      buttons={<Answers yes={text().place} close={close} isOff={!hasInk.value} />}
    >
      <div class="signature-pad">
        <canvas
          ref={pad}
          {...size}
          aria-label={text().drawHere}
          data-testid="signature-pad"
          onPointerDown={begin}
        />
        {!hasInk.value && <span>{text().drawHere}</span>}
      </div>
      <div class="in-row">
        <Button
          kind="outlined"
          icon="picture"
          onClick={() => void attempt(choosePicture, takeFile)}
        >
          {text().fromFile}
        </Button>
        <span class="spacer" />
        <Button disabled={!hasInk.value} onClick={clear}>
          {text().clear}
        </Button>
      </div>
      <p>{text().noSignature}</p>
    </Dialog>
  );
}

/** Cut to what can be seen. */
function inkOf(picture: HTMLCanvasElement): PictureFile {
  const { width, height } = picture;
  const { data } = picture.getContext('2d')!.getImageData(0, 0, width, height);
  let [left, top, right, bottom] = [width, height, 0, 0];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (data[4 * (y * width + x) + 3]! < faintest) continue;
      left = Math.min(left, x);
      right = Math.max(right, x + 1);
      top = Math.min(top, y);
      bottom = Math.max(bottom, y + 1);
    }
  }
  // An empty picture stays as it is.
  if (right <= left) [left, top, right, bottom] = [0, 0, width, height];
  const pixels = newCanvas(right - left, bottom - top);
  pixels.getContext('2d')!.drawImage(picture, -left, -top);
  return { name: '', pixels, base64: pixels.toDataURL('image/png').split(',')[1]! };
}
