import { type Language, language, setLanguage } from '../language/language';
import { testIds } from '../test-ids';
import { Button } from '../widgets/button';
import { Dialog, showDialog } from '../widgets/dialog';
import { ChoiceField } from '../widgets/field';
import { text } from './texts';

const languages: { value: Language; label: string }[] = [
  { value: 'en', label: 'English' },
  { value: 'sr', label: 'Srpski' },
];

export function showPreferences() {
  return showDialog<void>((close) => <Preferences close={close} />);
}

function Preferences({ close }: { close: () => void }) {
  return (
    <Dialog
      title={text().preferencesTitle}
      onSubmit={close}
      onDismiss={close}
      buttons={
        <Button type="submit" kind="primary" testId={testIds.dialogConfirm}>
          {text().done}
        </Button>
      }
    >
      <ChoiceField
        label={text().language}
        choices={languages}
        value={language.value}
        testId={testIds.language}
        onChange={setLanguage}
      />
    </Dialog>
  );
}
