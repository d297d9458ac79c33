import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { isRecord } from '../../shared/isRecord';
import { type Failure, Failures } from './failures';
import type { Fields, ProgramReply, ProgramRequest, SimulatedProgram } from './program';

const CONTROL = '/_sim/';

interface LoggedRequest {
  readonly at: string;
  readonly command: string;
  readonly parameters: unknown;
}

export interface RunningProgram {
  readonly port: number;
  readonly requests: readonly LoggedRequest[];
  /** Performs an action of the user, or plans a failure. */
  act(action: string, fields?: Fields): unknown;
  stop(): Promise<void>;
}

/** Starts a program on the first free port of its range, or on the given port; 0 lets the system choose. */
export async function startProgram(
  program: SimulatedProgram,
  ports: readonly number[],
  port?: number,
): Promise<RunningProgram> {
  const failures = new Failures();
  const requests: LoggedRequest[] = [];
  const actions = { ...program.actions, ...failures.actions };

  const act = (action: string, fields: Fields = {}): unknown => {
    const run = actions[action];
    if (!run)
      throw new Error(
        `unknown action "${action}"; the actions are ${Object.keys(actions).sort().join(', ')}`,
      );
    return run(fields);
  };

  async function control(request: ProgramRequest): Promise<ProgramReply> {
    const action = request.path.slice(CONTROL.length);
    if (request.method === 'GET' && action === 'log') return { body: requests };
    if (request.method !== 'POST')
      return { status: 405, body: { error: 'use POST for actions; only /_sim/log takes GET' } };
    try {
      return {
        body: { ok: true, result: (await act(action, isRecord(request.body) ? request.body : {})) ?? null },
      };
    } catch (error) {
      return {
        status: 400,
        body: { ok: false, error: error instanceof Error ? error.message : String(error) },
      };
    }
  }

  async function serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const text = Buffer.concat(await incoming.toArray()).toString('utf8');
    const { method = 'GET', url: path = '/', headers } = incoming;
    // Browsers send an Origin header. Web pages must not control the program, since it can write files.
    if (headers.origin !== undefined) return send(response, { status: 403, body: 'Not for web pages' });
    const request = { method, path, headers, body: parsed(text) };
    if (path.startsWith(CONTROL)) return send(response, await control(request));
    const { command, parameters } = program.describe(request);
    requests.push({ at: new Date().toISOString(), command, parameters });
    let refusal: ProgramReply | null = null;
    const planned = failures.next(command);
    const fails = (kind: Failure['kind']) => planned.some((failure) => failure.kind === kind);
    for (const failure of planned) {
      if (failure.kind === 'delay') await wait(failure.ms);
      else if (failure.kind === 'refusal') refusal = program.refuse(failure.code, failure.message);
    }
    if (fails('cut')) {
      response.destroy();
      return;
    }
    const reply = refusal ?? (await program.answer(request));
    if (fails('lose')) response.destroy();
    else await (fails('stall') ? sendHalf(response, reply) : send(response, reply));
  }

  const server = createServer((incoming, response) => {
    serve(incoming, response).catch((error: unknown) => {
      // An error in the simulator itself must not look like a refusal by the program.
      console.error(`[${program.name}]`, error);
      if (response.headersSent) response.destroy();
      else send(response, { status: 500, body: String(error) }).catch(() => {});
    });
  });
  const own = await listen(server, port === undefined ? ports : [port]);
  return {
    port: own,
    requests,
    act,
    stop: async () => {
      program.stop();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

function parsed(text: string): unknown {
  if (text === '') return null;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

const isStream = (body: ProgramReply['body']): body is AsyncIterable<string> =>
  typeof body === 'object' && Symbol.asyncIterator in body;

function head(response: ServerResponse, { status = 200, headers, body }: ProgramReply): void {
  const type = typeof body === 'string' ? 'text/plain; charset=utf-8' : 'application/json';
  response.writeHead(status, { 'Content-Type': type, ...headers });
}

async function send(response: ServerResponse, reply: ProgramReply): Promise<void> {
  head(response, reply);
  const { body } = reply;
  if (!isStream(body)) {
    response.end(typeof body === 'string' ? body : JSON.stringify(body));
    return;
  }
  for await (const piece of body) response.write(piece);
  response.end();
}

async function sendHalf(response: ServerResponse, reply: ProgramReply): Promise<void> {
  head(response, reply);
  const { body } = reply;
  if (isStream(body)) {
    for await (const piece of body) {
      response.write(piece);
      return;
    }
    return;
  }
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  response.write(text.slice(0, Math.ceil(text.length / 2)));
}

async function listen(server: Server, ports: readonly number[]): Promise<number> {
  for (const port of ports) {
    const found = await new Promise<number | null>((resolve, reject) => {
      const fail = (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(null) : reject(error);
      server.once('error', fail);
      server.listen(port, '127.0.0.1', () => {
        server.off('error', fail);
        // The server listens on TCP, so its address is always an object.
        resolve((server.address() as AddressInfo).port);
      });
    });
    if (found !== null) return found;
  }
  throw new Error(`no free port among ${ports[0]}–${ports.at(-1)}`);
}
