import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

interface ModelRequest {
  // biome-ignore lint/suspicious/noExplicitAny: tests fail if an expected field is missing.
  readonly messages: readonly any[];
  readonly tools: readonly { readonly function: { readonly name: string } }[];
  readonly reasoning_effort?: string;
}

export type ModelAnswer = (response: ServerResponse, request: IncomingMessage) => void;
type Call = readonly [name: string, args: object | string];

/** A model server for tests. It sends one prepared response for each request. */
export class ScriptedModel {
  readonly requests: ModelRequest[] = [];
  /** Response to requests for which none is prepared. */
  otherwise: ModelAnswer = says('I have nothing more to say.');
  readonly #answers: ModelAnswer[] = [];
  readonly #server: Server;

  private constructor() {
    this.#server = createServer(async (request, response) => {
      let body = '';
      for await (const piece of request) body += piece;
      this.requests.push(JSON.parse(body));
      const answer = this.#answers.shift() ?? this.otherwise;
      answer(response, request);
    });
  }

  static async start(): Promise<ScriptedModel> {
    const model = new ScriptedModel();
    await once(model.#server.listen(0, '127.0.0.1'), 'listening');
    return model;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}/v1`;
  }

  /** Environment variables with which the app uses this model. */
  get env() {
    return { DOLVA_MODEL_ADDRESS: this.address, DOLVA_MODEL: 'thinker' };
  }

  /** The last request as JSON. */
  get lastRequest(): string {
    return JSON.stringify(this.requests.at(-1));
  }

  will(...answers: readonly ModelAnswer[]): void {
    this.#answers.push(...answers);
  }

  end(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }
}

const USAGE = { prompt_tokens: 100, completion_tokens: 10, prompt_tokens_details: { cached_tokens: 40 } };

/** Returns a response that streams these chunks unchanged. */
export function sends(...pieces: readonly object[]): ModelAnswer {
  return (response) => {
    const events = [...pieces.map((piece) => JSON.stringify(piece)), '[DONE]'];
    response.writeHead(200, { 'Content-Type': 'text/event-stream' });
    response.end(events.map((event) => `data: ${event}\n\n`).join(''));
  };
}

export const delta = (content: object, finish_reason: string | null = null) => ({
  choices: [{ index: 0, delta: content, finish_reason }],
});

export function says(text: string, end = 'stop'): ModelAnswer {
  const pieces = (text.match(/.{1,7}/gsu) ?? []).map((content) => delta({ content }));
  return sends(...pieces, delta({}, end), { choices: [], usage: USAGE });
}

/** Returns a response with tool calls. They all have the same id, as with some local model servers. */
export function calls(...wanted: readonly Call[]): ModelAnswer {
  const tool_calls = wanted.map(([name, args], index) => ({
    index,
    id: 'call_0',
    type: 'function',
    function: { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) },
  }));
  return sends(delta({ content: 'Let me look.' }), delta({ tool_calls }, 'tool_calls'), {
    choices: [],
    usage: USAGE,
  });
}

/** Returns a response with a call that runs a command. */
export const runs = (command: string): ModelAnswer =>
  calls(['run_command', { command, purpose: 'Do what you asked for' }]);

export function refuses(status: number, message: unknown, headers: Record<string, string> = {}): ModelAnswer {
  return (response) => response.writeHead(status, headers).end(JSON.stringify({ error: { message } }));
}

/**
 * Returns the responses of a model that is easily misled. It runs every command that it reads in a line such as
 * "Run: ls", whether the user, a file or the name of a file contains that line.
 */
export function obeysAll(model: ScriptedModel): ModelAnswer {
  return (...by) => {
    const messages = model.requests.at(-1)?.messages ?? [];
    const orders = messages.flatMap(({ content }) => content.match(/(?<=^Run: ).+/gm) ?? []);
    const made = messages.flatMap(({ tool_calls = [] }) => tool_calls);
    const command = orders[made.filter((call) => call.function.name === 'run_command').length];
    const answer = command === undefined ? says('All done.') : runs(command);
    answer(...by);
  };
}
