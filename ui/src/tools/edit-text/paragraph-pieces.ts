import type { PageText } from '../../text/page-text';
import type { Paragraph } from '../../text/paragraph';
import type { Break } from './edited-text';
import type { SetPiece } from './set-lines';
import type { TypingFonts } from './typing-fonts';

/** What stands for the end of a line: see `Break`. */
const signs = { author: '\n', room: ' ', word: '\u200b' } as const;

/** The paragraph as it is typed into: one text, whose lines go on with each other. */
export function piecesOf(text: PageText, paragraph: Paragraph, typing: TypingFonts): SetPiece[] {
  const { block, lines } = paragraph;
  const pieces: SetPiece[] = [];
  let place = paragraph.start;
  let line = 0;
  block.runs.forEach((run, index) => {
    const id = block.objectIds[index] ?? block.id;
    const font = typing.fonts.get(id);
    const plain = {
      run,
      changes: {},
      family: font?.family ?? 'sans-serif',
      letters: font?.letters ?? new Set<string>(),
      size: run.size,
      lineSize: run.size,
      shift: 0,
      baseline: 0,
      wordSpacing: 0,
      letterSpacing: 0,
      aside: 0,
    };
    const last = pieces.at(-1);
    const isNewLine = run.text.startsWith('\n');
    if (isNewLine) {
      const shown = lines.find(({ start }) => start === place);
      const isInWord = shown && text.breakBefore(paragraph, shown) === 'word';
      const breaks = !block.flowsOn[line++] ? 'author' : isInWord ? 'word' : 'room';
      // Many programs leave the blank at the end of the former line.
      const hasBlank = breaks === 'room' && last?.text.endsWith(' ');
      let sign: '\n' | Break = signs[hasBlank ? 'word' : breaks];
      if (last && breaks === 'word' && typing.brokenWords.has(block.objectIds[index - 1]!)) {
        last.text = last.text.slice(0, -1);
        sign = '\u00ad';
      }
      pieces.push({ ...plain, text: sign, break: sign === '\n' ? undefined : sign });
    }
    if (run.text.length > Number(isNewLine) || block.runs.length === 1) pieces.push({ ...plain, text: run.text.slice(Number(isNewLine)) });
    place += [...run.text].length;
  });
  return pieces;
}
