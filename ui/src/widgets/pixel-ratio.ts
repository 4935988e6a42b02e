import { signal } from '@preact/signals';

/** Pixels of the screen for a CSS pixel. */
export const pixelRatio = signal(1);

/**
 * Where the desktop makes text larger, the web view magnifies the whole page, of which its
 * `devicePixelRatio` knows nothing. The thinnest line does: it is one pixel of the screen wide.
 */
function measure() {
  const line = document.createElement('i');
  line.style.cssText = 'position: fixed; border-left: 0.01px solid';
  document.documentElement.append(line);
  const { width } = line.getBoundingClientRect();
  line.remove();
  // The width comes as a short float.
  pixelRatio.value = Math.round(1e4 / width) / 1e4;
}

export function followPixelRatio() {
  measure();
  // Larger text leaves less room in the page; a screen of another resolution leaves it as it is.
  addEventListener('resize', measure);
  const watchScreen = () =>
    matchMedia(`(resolution: ${devicePixelRatio}dppx)`).addEventListener(
      'change',
      () => {
        measure();
        watchScreen();
      },
      { once: true },
    );
  watchScreen();
}
