import { dropTarget, filesOver } from '../files/dropping';
import { Icon } from '../widgets/icon';
import { text } from './texts';

export function DropHint() {
  // What else takes files shows itself where they would go.
  if (!filesOver.value || dropTarget.value) return null;
  return (
    <div class="drop-hint" data-testid="drop-hint">
      <p>
        <Icon name="folder" />
        {text().dropToOpen}
      </p>
    </div>
  );
}
