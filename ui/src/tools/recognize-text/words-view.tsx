import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { freePicture } from '../../viewer/free-picture';
import { Button } from '../../widgets/button';
import { Icon } from '../../widgets/icon';
import { notifyFailure } from '../../widgets/notices';
import { showRow, useRowsInSight } from '../../widgets/long-list';
import { focusPages } from '../../workspace/keep-focus';
import { type DoubtfulWord, type DoubtfulWords, markWords } from './doubtful-words';
import { text } from './texts';

const rowHeight = 76;

/** Doubtful words, one below the other, to be accepted or corrected with the keys. */
export function WordsView({ words, close }: { words: DoubtfulWords; close: () => void }) {
  const list = useRef<HTMLDivElement>(null);
  const sight = useRowsInSight(list);
  const all = words.all.value;
  const present = words.present.value;

  useEffect(() => markWords(words), [words]);
  // However the list is left, what was corrected counts.
  useEffect(() => () => void words.takeOver(), [words]);
  useEffect(() => words.goOn(), [words]);
  useLayoutEffect(() => showRow(list.current!, present * rowHeight, rowHeight), [present]);

  /** What comes next may change the pages, and then the words would not be found again. */
  function left({ relatedTarget }: FocusEvent) {
    if (!list.current?.contains(relatedTarget as Node | null)) void words.takeOver();
  }

  function leave() {
    close();
    focusPages();
  }

  function pressed(event: KeyboardEvent) {
    if (event.isComposing) return;
    // With Shift, the web view has no name for the Tab key.
    const key = event.code === 'Tab' ? (event.shiftKey ? 'ArrowUp' : 'ArrowDown') : event.key;
    const step = { Enter: 1, ArrowDown: 1, ArrowUp: -1 }[key];
    if (key !== 'Escape' && step === undefined) return;
    const next = present + (step ?? 0);
    // From the ends of the list, Tab leads out of it.
    if (event.code === 'Tab' && !all[next]) return;
    event.preventDefault();
    event.stopPropagation();
    if (key === 'Enter') words.accept(all[present]!);
    if (key === 'Escape' || (key === 'Enter' && !all[next])) leave();
    else words.goTo(next);
  }

  const isInSight = (index: number) =>
    index === present || ((index + 1) * rowHeight > sight.top && index * rowHeight < sight.bottom);
  return (
    <>
      {words.fit.value ? (
        <p class="quiet">{text().wordsHint}</p>
      ) : (
        <p class="failure" role="alert" data-testid="words-unfit">
          {text().wordsUnfit}
        </p>
      )}
      <div
        ref={list}
        class="doubtful-words"
        role="group"
        aria-label={text().words}
        onKeyDown={pressed}
        onFocusOut={left}
      >
        <div style={{ height: `${all.length * rowHeight}px` }}>
          {all.map(
            (word, index) =>
              isInSight(index) && <WordRow key={word.id} words={words} word={word} index={index} />,
          )}
        </div>
      </div>
      <div class="tool-panel-end">
        <Button kind="primary" testId="words-done" onClick={leave}>
          {text().done}
        </Button>
      </div>
    </>
  );
}

function WordRow({ words, word, index }: { words: DoubtfulWords; word: DoubtfulWord; index: number }) {
  const field = useRef<HTMLInputElement>(null);
  const isPresent = words.present.value === index;
  useEffect(() => {
    if (!isPresent) return;
    field.current!.focus({ preventScroll: true });
    field.current!.select();
  }, [isPresent]);
  const isDone = words.accepted.value.has(word.id) || words.typed.value.has(word.id);
  return (
    <div
      class="doubtful-word"
      aria-current={isPresent}
      style={{ top: `${index * rowHeight}px`, height: `${rowHeight}px` }}
    >
      {word.picture && <WordPicture base64={word.picture} />}
      <div class="in-row doubtful-text">
        <input
          ref={field}
          defaultValue={words.typed.peek().get(word.id) ?? word.text}
          aria-label={text().wordOf(index + 1, words.all.value.length)}
          autocomplete="off"
          spellcheck={false}
          // What was taken away can only come back as a whole, with undo.
          readOnly={!words.fit.value || word.text === ''}
          data-testid={`word-${index + 1}`}
          onFocus={() => !isPresent && words.goTo(index)}
          onInput={(event) => words.type(word, event.currentTarget.value)}
        />
        {isDone && <Icon name="check" />}
      </div>
    </div>
  );
}

/** The page may load nothing but what is the program's own, so that the picture is painted. */
function WordPicture({ base64 }: { base64: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const file = new Blob([Uint8Array.from(atob(base64), (byte) => byte.charCodeAt(0))]);
    createImageBitmap(file).then((bitmap) => {
      const pixels = canvas.current;
      if (pixels) {
        pixels.width = bitmap.width;
        pixels.height = bitmap.height;
        pixels.getContext('2d')!.drawImage(bitmap, 0, 0);
      }
      bitmap.close();
    }, notifyFailure);
    return () => freePicture(canvas.current);
  }, [base64]);
  return <canvas ref={canvas} aria-hidden="true" />;
}
