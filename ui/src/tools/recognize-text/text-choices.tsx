import { type Signal, useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { type OcrLanguage, importOcrLanguage, isOcrAvailable, listOcrLanguages } from '../../bridge/ocr';
import { chooseFiles } from '../../files/file-dialogs';
import { Button } from '../../widgets/button';
import { ChoiceField, RadioField, bindOne } from '../../widgets/field';
import { attempt, notifyFailure } from '../../widgets/notices';
import { change, chosenLanguages, mostLanguages, settings } from './settings';
import { text } from './texts';

/** No languages until they are known, and none without the program that reads them. */
export function useInstalledLanguages() {
  const languages = useSignal<readonly OcrLanguage[]>([]);
  const isMissing = useSignal(false);
  useEffect(() => {
    const ask = async () => {
      isMissing.value = !(await isOcrAvailable());
      if (!isMissing.value) languages.value = await listOcrLanguages();
    };
    ask().catch(notifyFailure);
  }, []);
  return { languages, isMissing };
}

/** What is the same for one document and for many files. */
export function TextChoices({ languages }: { languages: Signal<readonly OcrLanguage[]> }) {
  const { output, dpi } = settings.value;
  return (
    <>
      <Languages languages={languages} chosen={chosenLanguages(languages.value)} />
      <RadioField
        label={text().output}
        choices={[
          { value: 'searchable', label: text().searchable, hint: text().searchableHint },
          { value: 'searchableExact', label: text().exact, hint: text().exactHint },
          { value: 'editable', label: text().editable, hint: text().editableHint },
        ]}
        {...bindOne(settings.value, change, 'output')}
      />
      {output === 'searchable' && (
        <ChoiceField
          label={text().resolution}
          value={String(dpi ?? '')}
          choices={[
            { value: '', label: text().asItIs },
            ...[300, 200, 150].map((dots) => ({ value: String(dots), label: text().atMost(dots) })),
          ]}
          onChange={(value) => change({ dpi: value ? Number(value) : null })}
        />
      )}
    </>
  );
}

/** One list for each language that was chosen, and one for a further one. */
function Languages({ languages, chosen }: {
  languages: Signal<readonly OcrLanguage[]>;
  chosen: readonly string[];
}) {
  const lists = [...chosen, ''].slice(0, mostLanguages);

  async function add() {
    const filters = [{ name: text().languageFiles, extensions: ['traineddata'] }];
    const [path] = await chooseFiles({ filters });
    if (!path) return;
    const known = new Set(languages.peek().map(({ code }) => code));
    languages.value = await importOcrLanguage({ path });
    const added = languages.value.filter(({ code }) => !known.has(code)).map(({ code }) => code);
    change({ languages: [...chosen.slice(0, mostLanguages - added.length), ...added] });
  }

  return (
    <>
      {lists.map((code, index) => (
        <ChoiceField
          key={index}
          label={index === 0 ? text().language : text().alsoIn}
          value={code}
          testId={`recognize-language-${index + 1}`}
          choices={[
            ...(index > 0 ? [{ value: '', label: text().noOther }] : []),
            ...languages.value
              .filter((one) => one.code === code || !chosen.includes(one.code))
              .map((one) => ({ value: one.code, label: one.name })),
          ]}
          onChange={(value) => change({ languages: lists.with(index, value).filter(Boolean) })}
        />
      ))}
      <Button
        kind="outlined"
        icon="add"
        testId="add-language"
        onClick={() => void attempt(importOcrLanguage, add)}
      >
        {text().addLanguage}
      </Button>
    </>
  );
}
