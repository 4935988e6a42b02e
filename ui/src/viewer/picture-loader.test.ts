import { expect, test, vi } from 'vitest';
import { OpenDocument } from '../documents/open-document';
import { PictureLoader, type PictureRequest } from './picture-loader';

class FakePicture {
  src = '';
  decode = () => Promise.resolve();
  removeAttribute = () => (this.src = '');
}

vi.stubGlobal('Image', FakePicture);
vi.stubGlobal('HTMLImageElement', FakePicture);
vi.stubGlobal('HTMLCanvasElement', class {});

test.each([
  ['takes the picture that was loaded for it', 2, 1],
  ['asks for its own when it needs another size', 3, 2],
])('A surface %s', async (_title, scale, expected) => {
  const asked = vi.fn(() => 'address');
  vi.stubGlobal('window', { orvan: { pageImageUrl: asked } });
  const pageSizes = [{ width: 100, height: 100 }];
  const document = new OpenDocument({ id: 'a', path: '/a.pdf', encrypted: false, pageSizes }, 1);
  const page = document.pages.value[0]!;
  const loader = new PictureLoader(1);
  const loading = loader.loadAhead(document, 0, 2);

  const picture = await new Promise<HTMLImageElement>((accept, fail) => {
    const requests: PictureRequest[] = [{ document, page, scale, accept, fail }];
    loader.addSource(0, () => requests.pop());
    loader.wake();
  });
  await loading;

  expect(picture.src).toBe('address');
  expect(asked).toHaveBeenCalledTimes(expected);
});
