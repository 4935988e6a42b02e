import { dropTarget, filesOver } from '../files/dropping';
import { testIds } from '../test-ids';
import { Icon } from '../widgets/icon';
import { text } from './texts';

export function DropHint() {
  // What else takes files shows itself where they would go.
  if (!filesOver.value || dropTarget.value) return null;
  return (
    <div class="drop-hint" data-testid={testIds.dropHint}>
      <p>
        <Icon name="folder" />
        {text().dropToOpen}
      </p>
    </div>
  );
}
