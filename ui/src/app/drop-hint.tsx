import { signal } from '@preact/signals';
import { testIds } from '../test-ids';
import { Icon } from '../widgets/icon';
import { text } from './texts';

/** Files of another program are held over the window. */
export const areFilesOver = signal(false);

export function DropHint() {
  if (!areFilesOver.value) return null;
  return (
    <div class="drop-hint" data-testid={testIds.dropHint}>
      <p>
        <Icon name="folder" />
        {text().dropToOpen}
      </p>
    </div>
  );
}
