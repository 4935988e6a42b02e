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
  version: string;
  /** Whether this build knows where new versions come from. */
  hasUpdates: boolean;
  shell: {
    openDialog(options: OpenDialogOptions): Promise<string[] | null>;
    saveDialog(options: SaveDialogOptions): Promise<string | null>;
    revealInFolder(path: string): Promise<void>;
    /** Of the dialogs and questions that the window itself shows. */
    setLanguage(language: 'en' | 'sr'): Promise<void>;
    /** The newer version, if there is one. */
    checkForUpdate(): Promise<Update | null>;
    /** Fetches it, with events "update-progress", and opens the system's installer. */
    installUpdate(update: Update): Promise<void>;
    /** Whether somebody uses a screen reader, or the like. */
    isHeard(): Promise<boolean>;
    /** To those who do. */
    say(message: string): Promise<void>;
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
