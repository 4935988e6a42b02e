// The bridge for an ordinary browser, see bridge-server.ts. File dialogs become prompts for a path.

interface Push {
  channel?: string;
  message?: unknown;
  event?: string;
  payload?: unknown;
}

const listeners = new Map<string, Set<(payload: never) => void>>();
const channels = new Map<string, (message: never) => void>();

/** The window keeps such bytes outside the page; here they simply stay in it. */
class Kept implements KeptBytes {
  constructor(private base64: string) {}
  get memory() {
    return Math.floor((this.base64.length * 3) / 4);
  }
  toJSON() {
    return { $bytes: this.base64 };
  }
  release() {}
}

function toBase64(bytes: number[]) {
  let text = '';
  for (let at = 0; at < bytes.length; at += 0x8000)
    text += String.fromCharCode(...bytes.slice(at, at + 0x8000));
  return btoa(text);
}

function isByteList(key: string, value: unknown): value is number[] {
  return (key === 'undoSnapshot' || key === 'bytes') && Array.isArray(value);
}

async function invoke<T>(command: string, args: Record<string, unknown> = {}): Promise<T> {
  const response = await fetch('/bridge/invoke', {
    method: 'POST',
    headers: { 'x-orvan': 'dev' },
    body: JSON.stringify({ command, args }),
  });
  const reply = JSON.parse(await response.text(), (key, value) =>
    isByteList(key, value) ? new Kept(toBase64(value)) : value,
  );
  if (reply.unknown) throw `There is no command ${command}.`;
  if (reply.error !== undefined) throw Object.assign(new Error(reply.error), { code: reply.code });
  if (typeof reply.bytes === 'string') {
    return Uint8Array.from(atob(reply.bytes), (byte) => byte.charCodeAt(0)).buffer as T;
  }
  if (command === 'snapshot_document') return new Kept(toBase64(reply.ok)) as T;
  return reply.ok;
}

window.orvan = {
  invoke,
  listen(event, callback) {
    const all = listeners.get(event) ?? new Set();
    listeners.set(event, all.add(callback));
    return () => all.delete(callback);
  },
  channel(callback) {
    const name = crypto.randomUUID();
    channels.set(name, callback);
    return { $channel: name };
  },
  // Reloading in a browser starts afresh.
  keepBytes: () => new Promise(() => {}),
  readBytes: () => new Promise(() => {}),
  keepSession: async () => {},
  formerSession: async () => null,
  // Only the window draws parts of pages: large sheets stay blurred here.
  pageImageUrl: (documentId, index, scale, version, area) =>
    area ? '/bridge/none' :
    `/bridge/page?document=${documentId}&index=${index}&scale=${scale}&version=${version}`,
  version: '0.0.0',
  hasUpdates: false,
  shell: {
    openDialog: async ({ directory }) => {
      const answer = prompt(directory ? 'Folder' : 'File');
      return answer ? answer.split(';') : null;
    },
    saveDialog: async ({ defaultPath }) => prompt('Save as', defaultPath),
    revealInFolder: async (path) => console.info('reveal', path),
    setLanguage: async () => {},
    checkForUpdate: async () => null,
    installUpdate: async () => {},
    restart: async () => location.reload(),
    toggleFullscreen: async () => document.documentElement.requestFullscreen(),
    isHeard: async () => false,
    say: async () => {},
    minimise: async () => {},
    comeBack: async () => {},
    exit: async () => void (document.title = 'Ended'),
    setTitle: async (title) => void (document.title = title),
  },
};

// A browser keeps no keys back.
globalThis.keysWaitFor = () => {};

new EventSource('/bridge/events').onmessage = ({ data }) => {
  const push = JSON.parse(data) as Push;
  if (push.channel) channels.get(push.channel)?.(push.message as never);
  if (push.event) listeners.get(push.event)?.forEach((callback) => callback(push.payload as never));
};
// Lets a test send what the window would.
Object.assign(window, {
  emit: (event: string, payload: unknown) =>
    listeners.get(event)?.forEach((callback) => callback(payload as never)),
});
