import { text } from './texts';

export const pdfFilter = () => [{ name: text().pdfFiles, extensions: ['pdf'] }];

export async function chooseFiles(options: OpenDialogOptions): Promise<string[]> {
  return (await window.orvan.shell.openDialog(options)) ?? [];
}

export async function chooseFolder(): Promise<string | undefined> {
  return (await chooseFiles({ directory: true }))[0];
}

/** The dialog itself completes the name and asks before a file is replaced. */
export async function choosePdfToWrite(defaultPath: string): Promise<string | undefined> {
  const path = await window.orvan.shell.saveDialog({ defaultPath, filters: pdfFilter() });
  return path ?? undefined;
}
