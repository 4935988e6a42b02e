import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

const invokeTool =
  process.env.ORVANPDF_INVOKE ??
  fileURLToPath(new URL('../../build/orvanpdf-invoke', import.meta.url));

interface Reply {
  id?: number;
  ok?: unknown;
  error?: string;
  code?: string;
  bytes?: string;
  unknown?: boolean;
  channel?: string;
  message?: unknown;
  event?: string;
  payload?: unknown;
}

/** One running invoke tool; answers are matched to requests by their number. */
class InvokeTool {
  #process?: ChildProcessWithoutNullStreams;
  #waiting = new Map<number, (reply: Reply) => void>();
  #lastId = 0;

  constructor(private onPush: (reply: Reply) => void) {}

  call(command: string, args: unknown): Promise<Reply> {
    const id = ++this.#lastId;
    return new Promise((resolve) => {
      this.#waiting.set(id, resolve);
      this.#running().stdin.write(JSON.stringify({ id, command, args }) + '\n');
    });
  }

  #running() {
    if (this.#process) return this.#process;
    const child = spawn(invokeTool, { stdio: ['pipe', 'pipe', 'inherit'] as never });
    const end = (reason: string) => {
      this.#process = undefined;
      for (const resolve of this.#waiting.values()) resolve({ error: reason });
      this.#waiting.clear();
    };
    child.on('error', (error) => end(`The invoke tool did not start: ${error.message}`));
    child.on('exit', (status) => end(`The invoke tool ended with status ${status}.`));
    createInterface({ input: child.stdout }).on('line', (line) => this.#receive(JSON.parse(line)));
    return (this.#process = child as ChildProcessWithoutNullStreams);
  }

  #receive(reply: Reply) {
    if (reply.channel !== undefined || reply.event !== undefined) return this.onPush(reply);
    this.#waiting.get(reply.id!)?.(reply);
    this.#waiting.delete(reply.id!);
  }
}

async function readBody(request: IncomingMessage) {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return JSON.parse(Buffer.concat(chunks).toString());
}

/**
 * Lets the page run in an ordinary browser: commands go to the invoke tool, which has no window.
 * `dev/bridge-page.ts` is the other half.
 */
export function bridgeServer(): Plugin {
  return {
    name: 'bridge-server',
    apply: 'serve',
    transformIndexHtml: () => [
      { tag: 'script', attrs: { type: 'module', src: '/dev/bridge-page.ts' }, injectTo: 'head-prepend' },
    ],
    configureServer(server) {
      const listeners = new Set<ServerResponse>();
      const tool = new InvokeTool((reply) => {
        for (const listener of listeners) listener.write(`data: ${JSON.stringify(reply)}\n\n`);
      });

      server.middlewares.use('/bridge/invoke', async (request, response) => {
        // A header of our own keeps other sites' pages out: browsers ask first, and are refused.
        if (request.headers['x-orvan'] !== 'dev') return void response.writeHead(403).end();
        const { command, args } = await readBody(request);
        const reply = await tool.call(command, args);
        response.setHeader('content-type', 'application/json');
        response.end(JSON.stringify(reply));
      });

      server.middlewares.use('/bridge/page', async (request, response) => {
        const query = new URL(request.url!, 'http://localhost').searchParams;
        const reply = await tool.call('render_page', {
          documentId: query.get('document'),
          index: Number(query.get('index')),
          scale: Number(query.get('scale')),
        });
        if (!reply.bytes) return void response.writeHead(500).end(reply.error);
        response.writeHead(200, { 'content-type': 'image/png' });
        response.end(Buffer.from(reply.bytes, 'base64'));
      });

      server.middlewares.use('/bridge/events', (request, response) => {
        response.writeHead(200, { 'content-type': 'text/event-stream' });
        response.flushHeaders();
        listeners.add(response);
        request.on('close', () => listeners.delete(response));
      });
    },
  };
}
