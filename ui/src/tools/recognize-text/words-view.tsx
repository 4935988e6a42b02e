import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import type { OpenDocument } from '../../documents/open-document';
import { Button } from '../../widgets/button';
import { Icon } from '../../widgets/icon';
import { showRow, useRowsInSight } from '../../widgets/long-list';
import { pixelRatio } from '../../widgets/pixel-ratio';
import { focusPages } from '../../workspace/keep-focus';
import { type DoubtfulWords, type ReadWord, markWords } from './doubtful-words';
import { text } from './texts';

const rowHeight = 76;
const pictureHeight = 26;

/** Doubtful words, one below the other, to be accepted or corrected with the keys. */
export function WordsView({ words, close }: { words: DoubtfulWords; close: () => void }) {
  const list = useRef<HTMLDivElement>(null);
  const sight = useRowsInSight(list);
  const all = words.all.value;
  const present = all.findIndex(({ id }) => id === words.present.value?.word.id);

  useEffect(() => markWords(words), [words]);
  useEffect(() => () => void words.leave(), [words]);
  useEffect(() => words.goTo(words.left.peek()[0]), [words]);
  useLayoutEffect(() => {
    if (present >= 0) showRow(list.current!, present * rowHeight, rowHeight);
  }, [present]);

  /** What comes next may change the pages, and then the words would not be found again. */
  function left({ relatedTarget }: FocusEvent) {
    if (!list.current?.contains(relatedTarget as Node | null)) void words.leave(list.current);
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
    else words.goTo(all[next]);
  }

  const isInSight = (index: number) =>
    index === present || ((index + 1) * rowHeight > sight.top && index * rowHeight < sight.bottom);
  return (
    <>
      <p class="quiet">{all.length > 0 ? text().wordsHint : text().allChecked}</p>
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

function WordRow({ words, word, index }: { words: DoubtfulWords; word: ReadWord; index: number }) {
  const field = useRef<HTMLInputElement>(null);
  const isPresent = words.present.value?.word.id === word.id;
  useEffect(() => {
    if (!isPresent) return;
    field.current!.focus({ preventScroll: true });
    field.current!.select();
  }, [isPresent]);
  return (
    <div
      class="doubtful-word"
      aria-current={isPresent}
      style={{ top: `${index * rowHeight}px`, height: `${rowHeight}px` }}
    >
      <WordPicture document={words.document} word={word} />
      <div class="in-row doubtful-text">
        <input
          ref={field}
          defaultValue={words.typed.peek().get(word.id) ?? word.text}
          aria-label={text().wordOf(index + 1, words.all.value.length)}
          autocomplete="off"
          spellcheck={false}
          data-testid={`word-${index + 1}`}
          onFocus={() => !isPresent && words.goTo(word)}
          onInput={(event) => words.type(word, event.currentTarget.value)}
        />
        {!words.isLeft(word) && <Icon name="check" />}
      </div>
    </div>
  );
}

/** As the page shows it, with a little of what is around. */
function WordPicture({ document, word }: { document: OpenDocument; word: ReadWord }) {
  const { page, rect } = word;
  const height = 1.4 * rect.height * page.height;
  const scale = (pictureHeight * pixelRatio.value) / height;
  const pixels = (points: number) => Math.max(Math.round(points * scale), 0);
  const area = {
    left: pixels(rect.x * page.width - height / 8),
    top: pixels((rect.y - 0.2 * rect.height) * page.height),
    width: pixels(rect.width * page.width + height / 4),
    height: pixels(height),
  };
  const address = window.orvan.pageImageUrl(document.id, document.indexOf(page), scale, page.look, area);
  return <img src={address} alt="" height={pictureHeight} />;
}
