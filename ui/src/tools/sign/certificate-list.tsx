import { useSignal } from '@preact/signals';
import { useLayoutEffect } from 'preact/hooks';
import { cardScanReport } from '../../bridge/certificates';
import { failureText } from '../../bridge/failure-text';
import { fileName } from '../../documents/file-names';
import { chooseFiles } from '../../files/file-dialogs';
import { language } from '../../language/language';
import { formatDay } from '../../language/pdf-date';
import { Button } from '../../widgets/button';
import { copyWords } from '../../widgets/clipboard';
import { showDialog } from '../../widgets/dialog';
import { PasswordField } from '../../widgets/field';
import { attempt, notify } from '../../widgets/notices';
import { TaskDialog } from '../../widgets/task-dialog';
import {
  type Choice,
  addFile,
  cardFailure,
  choices,
  choose,
  chosen,
  isForSigning,
  isLooking,
  look,
  nameOf,
  pathOf,
} from './certificates';
import { text } from './texts';

/** All certificates that people can sign with, wherever they are. */
export function CertificateList() {
  useLayoutEffect(() => void look(), []);
  const hasCard = choices.value.some(({ source }) => source === 'card');
  return (
    <div
      class="field certificates"
      role="radiogroup"
      aria-label={text().certificate}
      aria-busy={isLooking.value}
    >
      <span class="field-label">{text().certificate}</span>
      {/* Always as high: what is found late must not push away what people are about to click. */}
      <div class="certificates-found in-column">
        {choices.value.length === 0 && !isLooking.value && <p class="quiet">{text().noCertificates}</p>}
        {choices.value.map((choice) => (
          <Certificate key={choice.key} choice={choice} />
        ))}
        {isLooking.value ? <p class="quiet">{text().looking}</p> : !hasCard && <NoCard />}
      </div>
      <div class="panel-buttons">
        <Button kind="outlined" testId="certificate-file" onClick={() => void attempt(addFile, chooseFile)}>
          {text().fromFile}
        </Button>
        <Button kind="outlined" onClick={() => void look()}>
          {text().lookAgain}
        </Button>
      </div>
    </div>
  );
}

function Certificate({ choice }: { choice: Choice }) {
  const needsPassword = choice.source === 'file' && !choice.info;
  const use = () => (needsPassword ? void attempt(addFile, () => openFile(pathOf(choice))) : choose(choice));
  return (
    <label class="radio">
      <input
        type="radio"
        name="certificate"
        data-testid="certificate"
        checked={choice === chosen.value && choice.isAvailable}
        disabled={!choice.isAvailable && !needsPassword}
        onClick={use}
      />
      <span>
        {nameOf(choice)}
        <span class="field-hint">{hintOf(choice)}</span>
        {choice.info && <StateOf choice={choice} />}
      </span>
    </label>
  );
}

function hintOf({ source, place, info }: Choice) {
  if (!info) return text().needsPassword;
  return [text().sources[source], place].filter(Boolean).join(' · ');
}

function StateOf({ choice: { info, isAvailable } }: { choice: Choice }) {
  const [until] = info!.validTo.split(' ');
  const state =
    (info!.isExpired && text().expired(formatDay(Date.parse(`${until}T00:00`)))) ||
    (info!.isNotYetValid && text().notYetValid) ||
    (!isForSigning(info!) && text().notForSigning) ||
    (!isAvailable && text().isUnavailable);
  return state ? <span class="field-hint concern">{state}</span> : null;
}

function NoCard() {
  const copy = () =>
    attempt(cardScanReport, async () => {
      await copyWords(cardScanReport({ language: language.value }));
      notify(text().reportCopied);
    });
  return (
    <>
      {cardFailure.value === undefined ? (
        <p class="quiet">{text().noCard}</p>
      ) : (
        <p class="failure">{failureText(cardFailure.value)}</p>
      )}
      <Button kind="outlined" onClick={() => void copy()}>
        {text().copyReport}
      </Button>
    </>
  );
}

async function chooseFile() {
  const filters = [{ name: text().certificateFiles, extensions: ['p12', 'pfx', 'pem'] }];
  const [path] = await chooseFiles({ filters });
  if (!path) return;
  // Some have no password, and nobody should have to say so.
  await addFile(path, '').catch(() => openFile(path));
}

function openFile(path: string) {
  return showDialog<void>((close) => <PasswordDialog path={path} close={close} />);
}

function PasswordDialog({ path, close }: { path: string; close: () => void }) {
  const password = useSignal('');
  const run = async () => {
    const typed = password.value;
    password.value = '';
    await addFile(path, typed);
    return true;
  };
  return (
    <TaskDialog title={fileName(path)} confirm={text().open} run={run} close={close}>
      <PasswordField label={text().password} password={password} autoFocus testId="certificate-password" />
    </TaskDialog>
  );
}
