// The stable `data-testid` values of the page. Tests of the real window find elements by them, so
// they change only together with those tests. Buttons and menu entries of an action carry the
// action's name: see `app/actions.ts`. Pages of the viewer have `data-page`, counted from 1.

export const testIds = {
  startPage: 'start-page',
  recentFile: 'recent-file',

  /** Over the window while files are held over it. */
  dropHint: 'drop-hint',

  homeTab: 'home-tab',
  tab: 'tab',
  tabClose: 'tab-close',
  /** Stands in a tab whose document has unsaved changes. */
  tabUnsaved: 'tab-unsaved',
  cancelOpening: 'cancel-opening',

  viewer: 'viewer',
  pageNumber: 'page-number',
  pageCount: 'page-count',
  zoom: 'zoom',

  thumbnails: 'thumbnails',
  /** One thumbnail; `data-page` has its number. */
  thumbnail: 'thumbnail',

  dialog: 'dialog',
  /** The button that carries a dialog's work out. */
  dialogConfirm: 'dialog-confirm',
  dialogCancel: 'dialog-cancel',
  /** "Don't save" in the question on unsaved changes. */
  dialogDiscard: 'dialog-discard',
  dialogError: 'dialog-error',

  passwordField: 'password',
  infoTitle: 'info-title',
  infoAuthor: 'info-author',
  infoSubject: 'info-subject',
  infoKeywords: 'info-keywords',
  language: 'language',
  makeDefault: 'make-default',
  checkForUpdate: 'check-for-update',

  /** Work that goes on after its dialog was put aside. */
  backgroundTask: 'background-task',
  /** Something is done, or has failed. */
  notice: 'notice',
  noticeClose: 'notice-close',
} as const;
