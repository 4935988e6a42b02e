import { signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import { pdfDefaultStatus, setDefaultPdfHandler } from '../bridge/app';
import { type Language, language, setLanguage } from '../language/language';
import { preferenceParts } from '../tools/tool';
import { Button } from '../widgets/button';
import { Dialog, showDialog } from '../widgets/dialog';
import { ChoiceField } from '../widgets/field';
import { notifyFailure } from '../widgets/notices';
import { text } from './texts';

const languages: { value: Language; label: string }[] = [
  { value: 'en', label: 'English' },
  { value: 'sr', label: 'Srpski' },
];

export async function showPreferences() {
  // Before, as what comes into an open dialog pushes away what people are about to click.
  const asked = askWhetherDefault().catch(notifyFailure);
  const parts = await Promise.all(preferenceParts().map(({ load }) => load()));
  await asked;
  return showDialog<void>((close) => <Preferences parts={parts} close={close} />);
}

/** Whether a double click on a PDF file starts this program. */
const isDefault = signal<boolean | undefined>(undefined);

async function askWhetherDefault() {
  isDefault.value = (await pdfDefaultStatus()).isDefault;
}

function DefaultProgram() {
  if (isDefault.value === undefined) return null;
  return (
    <div class="field">
      <span class="field-label">{text().defaultProgram}</span>
      {isDefault.value ? (
        <p class="quiet">{text().isDefault}</p>
      ) : (
        <Button
          kind="outlined"
          onClick={() => void setDefaultPdfHandler().then(askWhetherDefault).catch(notifyFailure)}
        >
          {text().makeDefault}
        </Button>
      )}
    </div>
  );
}

function Preferences({ parts, close }: { parts: ComponentType[]; close: () => void }) {
  return (
    <Dialog
      title={text().preferencesTitle}
      onSubmit={close}
      onDismiss={close}
      buttons={
        <Button type="submit" kind="primary" testId="dialog-confirm">
          {text().done}
        </Button>
      }
    >
      <ChoiceField
        label={text().language}
        choices={languages}
        value={language.value}
        testId="language"
        onChange={setLanguage}
      />
      <DefaultProgram />
      {parts.map((Part, index) => (
        <Part key={index} />
      ))}
    </Dialog>
  );
}
