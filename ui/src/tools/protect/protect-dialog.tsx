import { useSignal } from '@preact/signals';
import { choosePdfToWrite } from '../../files/file-dialogs';
import { notifyWritten } from '../../files/written-files';
import { type Permissions, protectDocument } from '../../bridge/protect';
import type { OpenDocument } from '../../documents/open-document';
import { showDialog } from '../../widgets/dialog';
import { CheckField, PasswordField, bind } from '../../widgets/field';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

const everything: Permissions = {
  print: true,
  copy: true,
  modify: true,
  annotate: true,
  fillForms: true,
  assemble: true,
};

const permissionNames = Object.keys(everything) as (keyof Permissions)[];

/** Whoever may do the first may do the second. */
const inclusions = [['modify', 'assemble'], ['annotate', 'fillForms']] as const;

function withPermission(former: Permissions, name: keyof Permissions, isAllowed: boolean) {
  const permissions = { ...former, [name]: isAllowed };
  for (const [whole, part] of inclusions) {
    if (name === whole && isAllowed) permissions[part] = true;
    if (name === part && !isAllowed) permissions[whole] = false;
  }
  return permissions;
}

export function showProtectDialog(document: OpenDocument) {
  return showDialog<void>((close) => <ProtectDialog document={document} close={close} />);
}

function ProtectDialog({ document, close }: { document: OpenDocument; close: () => void }) {
  const openPassword = useSignal('');
  const repeated = useSignal('');
  const isRestricted = useSignal(false);
  const ownerPassword = useSignal('');
  const permissions = useSignal<Permissions>({ ...everything, modify: false, assemble: false });

  const differs = repeated.value !== '' && repeated.value !== openPassword.value;
  // Limits that nobody can lift would bind their owner as well.
  const hasPassword = isRestricted.value ? ownerPassword.value : openPassword.value;
  const canProtect = repeated.value === openPassword.value && Boolean(hasPassword);

  async function run() {
    const proposed = document.beside(`${document.baseName} (${text().suffix}).pdf`);
    const path = await choosePdfToWrite(proposed, document);
    if (!path) return false;
    await protectDocument(document.id, {
      userPassword: openPassword.value || null,
      ownerPassword: isRestricted.value ? ownerPassword.value : null,
      permissions: isRestricted.value ? permissions.value : everything,
      outputPath: path,
    });
    notifyWritten(text().saved, path);
    return true;
  }

  return (
    <TaskDialog
      title={text().title}
      confirm={text().protect}
      canConfirm={canProtect}
      document={document}
      run={run}
      close={close}
    >
      <PasswordField
        label={text().openPassword}
        hint={text().openPasswordHint}
        password={openPassword}
        autoFocus
      />
      <PasswordField
        label={text().repeat}
        hint={differs ? text().differs : undefined}
        password={repeated}
      />
      <CheckField label={text().restrict} {...bind(isRestricted)} />
      {isRestricted.value && (
        <>
          <div class="field permissions" role="group" aria-label={text().allowed}>
            <span class="field-label">{text().allowed}</span>
            {permissionNames.map((name) => (
              <CheckField
                key={name}
                label={text()[name]}
                value={permissions.value[name]}
                onChange={(checked) =>
                  (permissions.value = withPermission(permissions.value, name, checked))
                }
              />
            ))}
          </div>
          <PasswordField
            label={text().ownerPassword}
            hint={text().ownerPasswordHint}
            password={ownerPassword}
          />
        </>
      )}
    </TaskDialog>
  );
}
