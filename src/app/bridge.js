// What the page knows of the program: window.orvan. Runs before the page's own scripts.
(() => {
  const key = '@INVOKE_KEY@';
  const listeners = new Map();
  const channels = new Map();
  let lastChannel = 0;

  // Bytes that a command has answered and the program keeps. They can be given to other commands;
  // release() frees their memory at once, otherwise it goes when the page has forgotten them.
  class KeptBytes {
    constructor(number, memory) {
      this.number = number;
      this.memory = memory;
      forgotten.register(this, number, this);
    }
    toJSON() {
      return { $bytes: this.number };
    }
    release() {
      if (forgotten.unregister(this)) post('/release', this.number);
    }
  }
  const forgotten = new FinalizationRegistry((number) => post('/release', number));

  // `code` tells what kind of failure it is, where the page can do something about that.
  class Failure extends Error {
    constructor(text, code) {
      super(text);
      this.code = code;
    }
    toString() {
      return this.message;
    }
  }

  const encode = (_name, value) => {
    if (value instanceof ArrayBuffer) value = new Uint8Array(value);
    return value instanceof Uint8Array ? { $bytes: value.toBase64() } : value;
  };

  const decode = (text) => {
    // Inside a text of the answer the quotes would be escaped.
    if (!text.includes('{"$bytes":[')) return JSON.parse(text);
    return JSON.parse(text, (_name, value) =>
      value?.$bytes ? new KeptBytes(...value.$bytes) : value,
    );
  };

  async function post(path, value) {
    const body = JSON.stringify(value ?? {}, encode);
    const response = await fetch(path, { method: 'POST', headers: { 'X-Orvan-Key': key }, body });
    if (!response.ok) throw new Failure(await response.text(), response.statusText);
    const isJson = response.headers.get('Content-Type') === 'application/json';
    return isJson ? decode(await response.text()) : response.arrayBuffer();
  }

  // Kept bytes stand in a session as they do in answers, so that the next page can use them.
  function keepSession(session, documents) {
    const keptBytes = [];
    const text = JSON.stringify(session, function (name, value) {
      const bytes = this[name];
      if (!(bytes instanceof KeptBytes)) return value;
      keptBytes.push(bytes.number);
      return { $bytes: [bytes.number, bytes.memory] };
    });
    return post('/session/keep', { text, keptBytes, documents });
  }

  // What would be sent with every session otherwise, such as pictures. Both take and give Base64.
  const keepBytes = (base64) => post('/kept/keep', { $bytes: base64 });
  const readBytes = async (kept) => new Uint8Array(await post('/kept/read', kept)).toBase64();

  // Asked for before the page's own scripts are there, which wait for it.
  const formerSession = post('/session/former');

  // Any service of the window by its name. The window takes its title from the page.
  const shell = new Proxy(
    { setTitle: async (title) => void (document.title = title) },
    { get: (own, name) => own[name] ?? ((value) => post(`/shell/${name}`, value)) },
  );

  const orvan = {
    version: '@VERSION@',
    hasUpdates: '@HAS_UPDATES@' === 'yes',
    invoke: (command, args) => post(`/command/${encodeURIComponent(command)}`, args),
    listen(event, callback) {
      const all = listeners.get(event) ?? new Set();
      listeners.set(event, all.add(callback));
      return () => all.delete(callback);
    },
    channel(callback) {
      const name = String(++lastChannel);
      channels.set(name, callback);
      return { $channel: name };
    },
    keepSession,
    keepBytes,
    readBytes,
    formerSession: () => formerSession,
    pageImageUrl: (document, index, scale, version, area) =>
      `/picture?${new URLSearchParams({ key, document, index, scale, version, ...area })}`,
    shell,
  };
  Object.defineProperty(window, 'orvan', { value: Object.freeze(orvan) });

  // The program calls this one with its events and with the messages of running commands.
  Object.defineProperty(window, 'orvanReceive', {
    value: (kind, name, payload) => {
      if (kind === 'channel') channels.get(name)?.(payload);
      else listeners.get(name)?.forEach((callback) => callback(payload));
    },
  });
})();
