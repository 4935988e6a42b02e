import type { Signal } from '@preact/signals';
import { formatBytes } from '../../language/language';
import { Button } from '../../widgets/button';
import { followPointer } from '../../widgets/follow-pointer';
import { Icon } from '../../widgets/icon';
import { PagePicture } from '../../widgets/page-picture';
import { type Source, chosenPages, releaseSources } from './sources';
import { text } from './texts';

const pictureRoom = { width: 34, height: 44 };

export function SourceList({ sources, takesFiles }: {
  sources: Signal<readonly Source[]>;
  /** Files are held over the window and would go into the list. */
  takesFiles: boolean;
}) {
  const list = sources.value;
  const look = takesFiles ? 'takes-files' : '';
  if (list.length === 0) return <p class={`no-files combine-empty quiet ${look}`}>{text().empty}</p>;

  function move(from: number, to: number) {
    if (to < 0 || to >= sources.value.length) return;
    const moved = sources.value.toSpliced(from, 1);
    sources.value = moved.toSpliced(to, 0, sources.value[from]!);
  }

  /** Rows change places while one of them is dragged over the others. */
  function drag(start: PointerEvent, source: Source) {
    if ((start.target as Element).closest('button, input')) return;
    const { offsetHeight: rowHeight, parentElement: list } = start.currentTarget as HTMLElement;
    followPointer(({ clientY }) => {
      const y = clientY - list!.getBoundingClientRect().top + list!.scrollTop;
      const to = Math.min(Math.max(Math.floor(y / rowHeight), 0), sources.value.length - 1);
      const from = sources.value.findIndex(({ id }) => id === source.id);
      if (to !== from) move(from, to);
    });
  }

  return (
    <ol class={`file-list combine-list ${look}`}>
      {list.map((source, index) => (
        <li key={source.id} onPointerDown={(event) => drag(event, source)}>
          {source.pageCount === 0 ? (
            <Icon name="document" />
          ) : (
            <div class="combine-picture">
              <PagePicture id={source.id} size={source.firstPage} room={pictureRoom} enlargement={8} alt="" />
            </div>
          )}
          <div class="combine-name">
            <strong>{source.name}</strong>
            <span class="quiet">
              {text().pages(source.pageCount)}
              {source.sizeBytes !== undefined && ` · ${formatBytes(source.sizeBytes)}`}
            </span>
          </div>
          <input
            value={source.pages}
            placeholder={text().allPages}
            aria-label={text().pagesOf(source.name)}
            aria-invalid={chosenPages(source) === undefined}
            onInput={({ currentTarget: { value } }) => {
              sources.value = list.with(index, { ...source, pages: value });
            }}
          />
          <Button
            icon="up"
            title={text().up}
            disabled={index === 0}
            onClick={() => move(index, index - 1)}
          />
          <Button
            icon="down"
            title={text().down}
            disabled={index === list.length - 1}
            onClick={() => move(index, index + 1)}
          />
          <Button
            icon="close"
            title={text().remove}
            onClick={() => {
              releaseSources([source]);
              sources.value = list.toSpliced(index, 1);
            }}
          />
        </li>
      ))}
    </ol>
  );
}
