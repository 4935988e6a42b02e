import { effect } from '@preact/signals';
import { render } from 'preact';
import '@fontsource-variable/inter/wght.css';
import './app/app.css';
import './widgets/widgets.css';
import { handleKeys } from './actions/keyboard';
import { App } from './app/app';
import { type Point, dragFiles, dropFiles } from './files/dropping';
import { openFiles } from './files/opening';
import { closeWindow } from './files/closing';
import { limitSelecting } from './app/selecting';
import { speakMessages } from './app/speaking';
import { continueSession, keepSession } from './app/session';
import { takeLaunchFiles } from './bridge/app';
import './drawings/annotated';
import './tools/all-tools';
import { language } from './language/language';
import { loadFirstPicture } from './viewer/first-picture';
import { tellPlaceAgain } from './viewer/screen-reader';
import { notifyFailure } from './widgets/notices';
import { followPixelRatio } from './widgets/pixel-ratio';
import './workspace/workspace.css';
import './app/contrast.css';

addEventListener('keydown', handleKeys);
addEventListener('focus', () => void tellPlaceAgain());
followPixelRatio();
limitSelecting();
speakMessages();

window.orvan.listen<string[]>('open-file', openFiles);
window.orvan.listen<Point | null>('files-dragged', dragFiles);
window.orvan.listen('files-dropped', dropFiles);
window.orvan.listen<string>('print-capture', async (path) =>
  (await import('./tools/print/captured')).keepCaptured(path),
);
window.orvan.listen('close-requested', () => void closeWindow().catch(notifyFailure));
void start();

// No `await` at the top of this file: what it imports later on stands below it in the built page, and
// would not be there yet for files that are opened meanwhile.
async function start() {
  await continueSession().catch(notifyFailure);
  // Before files are opened: after a crash, only the session knows of those on their way.
  keepSession();
  // A program started with a file does not flash its start page, nor an empty window: the file is
  // mostly open by now. One that takes longer gets its tab, from which it can be cancelled.
  const openedFiles = takeLaunchFiles().then(openFiles, notifyFailure);
  const patience = new Promise((resolve) => setTimeout(resolve, 150));
  await Promise.race([openedFiles, patience]);
  await Promise.race([loadFirstPicture(), patience]);
  render(<App />, document.body);
  void import('./tools/print/captured').then(({ keepWaiting }) => keepWaiting()).catch(notifyFailure);
  effect(() => void window.orvan.shell.setLanguage(language.value));
}
