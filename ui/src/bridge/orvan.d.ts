/** What the window offers the page. Commands reject with the text that the user should read. */
interface OrvanBridge {
  invoke<T>(command: string, args?: Record<string, unknown>): Promise<T>;
  listen<T>(event: string, callback: (payload: T) => void): () => void;
  /** Makes a progress channel, to be passed as an argument of a command. */
  channel<T>(callback: (message: T) => void): unknown;
  /** Base64 of bytes that the window is to keep, so that a session only names them. */
  keepBytes(base64: string): Promise<KeptBytes>;
  readBytes(kept: KeptBytes): Promise<string>;
  /**
   * Lays down what the next page needs to go on if this one crashes, with the documents that are to
   * stay open for it. Another call later replaces it.
   */
  keepSession(session: unknown, documentIds: string[]): Promise<void>;
  /** What a page before this one has kept; null if there was none. */
  formerSession<T>(): Promise<T | null>;
  /** `area` is a part of the page, in pixels of its picture; `scale` may then be up to 32. */
  pageImageUrl(
    documentId: string,
    index: number,
    scale: number,
    version: number,
    area?: { left: number; top: number; width: number; height: number },
  ): string;
  /** Boxes and rotation of all pages; see `placeOf` in the viewer. */
  pagePlaces(documentId: string): Promise<import('./boxes').PagePlace[]>;
  /** The comments, and the drawings without words, which are none. */
  listMarkup(documentId: string): Promise<import('./comments').CommentSummary>;
  /** Of the form fields that are turned, or have another border than the usual one. */
  fieldFrames(documentId: string): Promise<import('./forms').FieldFrame[]>;
  /** In which these texts of a page can be typed as the document shows them. */
  typingFonts(documentId: string, page: number, objectIds: number[]): Promise<TypingFonts>;
  /** The program's own font, which writes what a document's font lacks. */
  standInFont(
    name: 'sans' | 'serif' | 'mono' | 'sans-bold' | 'serif-bold' | 'mono-bold',
  ): Promise<ArrayBuffer>;
  /** What a visible signature of this size, in points, would show if it were made now. */
  signatureCard(wanted: {
    width: number;
    height: number;
    name: string;
    reason: string;
    location: string;
    language: import('./signatures').BoxLanguage;
  }): Promise<SignatureCard>;
  /** Makes what the page has drawn part of the open document itself. */
  layDrawings(
    documentId: string,
    drawings: readonly import('./drawings').AnnotationInput[],
  ): Promise<import('./documents').DocumentMeta>;
  /** Opens another document, which has the drawings in it. Answers its id. */
  copyWithDrawings(
    documentId: string,
    drawings: readonly import('./drawings').AnnotationInput[],
  ): Promise<string>;
  /** What crosses the edges of redaction marks, so that they cannot be applied. */
  redactionObstacles(documentId: string): Promise<RedactionObstacle[]>;
  /** All that can go. */
  deleteRedactionObstacles(documentId: string): Promise<import('./documents').DocumentMeta>;
  /** Where a picture under a mark is the reason that nothing can be blacked out. */
  pagesRefusingRedaction(documentId: string): Promise<number[]>;
  /** The names of attached files in which nobody can look for words, or not everywhere. */
  unsearchedAttachments(documentId: string): Promise<string[]>;
  isSigned(documentId: string): Promise<boolean>;
  missingPart(documentId: string): Promise<MissingPart>;
  /** What the owner of the document allows here. */
  permissions(documentId: string): Promise<import('./protect').Permissions & { all: boolean }>;
  /** Fails as `unlock_document` would, and writes nothing. */
  checkUnlocking(path: string, password: string): Promise<void>;
  version: string;
  /** Whether this build knows where new versions come from. */
  hasUpdates: boolean;
  shell: {
    openDialog(options: OpenDialogOptions): Promise<string[] | null>;
    saveDialog(options: SaveDialogOptions): Promise<string | null>;
    openUrl(url: string): Promise<void>;
    revealInFolder(path: string): Promise<void>;
    /** Of the dialogs and questions that the window itself shows. */
    setLanguage(language: 'en' | 'sr'): Promise<void>;
    /** The newer version, if there is one. */
    checkForUpdate(): Promise<Update | null>;
    /** Fetches it, with events "update-progress", and opens the system's installer. */
    installUpdate(update: Update): Promise<void>;
    toggleFullscreen(): Promise<void>;
    /** Out of the way of what lies behind the window. */
    minimise(): Promise<void>;
    /** To the front, with the keyboard. */
    comeBack(): Promise<void>;
    exit(): Promise<void>;
    /** Ends the program and starts it again with these files. */
    restart(files: string[]): Promise<void>;
    setTitle(title: string): Promise<void>;
  };
}

/** Bytes that a command answered and the window keeps, to be handed to other commands. */
interface KeptBytes {
  /** How much they take beside what is kept already: states of a document share what is the same. */
  readonly memory: number;
  release(): void;
}

/** In points from its lower left corner. */
interface SignatureCard {
  width: number;
  height: number;
  margin: number;
  /** Where a line parts the large name from the details. */
  split: number | null;
  /** Polygons: x, y, x, y... */
  logo: number[][];
  /** `y` is that of the baseline; `gray` goes from 0, black, to 1. */
  texts: { text: string; isBold: boolean; gray: number; size: number; x: number; y: number }[];
}

interface TypingFonts {
  fonts: TypingFont[];
  /** The texts whose hyphen at the end only broke a word. */
  brokenWords: number[];
  /** Where lines may stand, in points from where the paragraph begins. */
  reach: { left: number; width: number };
  /** The same for lines that are aligned anew. */
  column: { left: number; width: number };
  /** Whether all lines that go on reach as far. */
  isJustified: boolean;
  /** How far from where the paragraph begins its new lines do, in points. */
  indent: number;
  /** As it stands in the document. */
  alignment: 'leftEdge' | 'middle' | 'rightEdge' | 'justified';
  /** The texts that begin a line only because the one before was full. */
  flowingOn: number[];
  /** The part of the page that follows when the paragraph grows. */
  below: import('./boxes').Rect | null;
}

interface RedactionObstacle {
  page: number;
  /** In fractions of the visible page as displayed. */
  rect: import('./boxes').Rect;
  /** As the file has it, such as "Link" or "Widget". */
  kind: string;
  /** A signature field cannot be deleted for this. */
  canGo: boolean;
}

interface TypingFont {
  /** The texts that use it. */
  objects: number[];
  /** All that it can write. */
  letters: string;
  /** What the others are written in. */
  standIn: 'sans' | 'serif' | 'mono';
  /** A font file, in Base64. */
  program: string;
}

/** The window wants it back as it was, with all that it holds. */
interface Update {
  version: string;
  notes: string;
}

interface FileFilter {
  name: string;
  extensions: string[];
}

interface OpenDialogOptions {
  multiple?: boolean;
  /** Where to begin. */
  defaultPath?: string;
  directory?: boolean;
  filters?: FileFilter[];
}

interface SaveDialogOptions {
  /** Where "Save" does not say enough. */
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

interface Window {
  orvan: OrvanBridge;
}

/**
 * What opens a place for typing calls this at once, within the event that asked for it: what people
 * press from then on comes when the promise is settled.
 */
declare function keysWaitFor(opened: Promise<unknown>): void;

/** Of a damaged file: its end, and perhaps pages with it; or pages that it states to have. */
type MissingPart = 'end' | 'pages' | 'parts' | null;
