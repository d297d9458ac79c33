import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import type { ChatSummary, SignInSession } from '../../shared/protocol/rest';
import type { Worker } from '../chat/ActiveRuns';
import { type RunningService, type ServiceOptions, startService } from '../service';
import { ChatPage } from './ChatPage';
import { scenarioWorker } from './scenarios/scenarioWorker';

interface Answer {
  readonly status: number;
  readonly headers: Headers;
  // biome-ignore lint/suspicious/noExplicitAny: tests fail if an expected field is missing.
  readonly body: any;
}

interface TestOptions extends Partial<ServiceOptions> {
  /** Folder with the scenario files that messages can play. */
  readonly scenariosFolder?: string;
}

function startIn(dataFolder: string, { scenariosFolder, ...options }: TestOptions): Promise<RunningService> {
  const replaceAgent = (agent: Worker) => (scenariosFolder ? scenarioWorker(scenariosFolder, agent) : agent);
  return startService({ dataFolder, replaceAgent, ...options });
}

/** A service with a temporary folder, and methods for the requests that a page makes. */
export class TestService {
  #running: RunningService;

  private constructor(
    readonly folder: string,
    readonly options: TestOptions,
    running: RunningService,
  ) {
    this.#running = running;
  }

  static async start(options: TestOptions = {}): Promise<TestService> {
    const folder = mkdtempSync(join(tmpdir(), 'dolva-service-'));
    const running = await startIn(folder, options);
    return new TestService(folder, options, running);
  }

  async restart(options: TestOptions = this.options, whileStopped = () => {}): Promise<void> {
    this.#running.stop();
    whileStopped();
    this.#running = await startIn(this.folder, options);
  }

  end(): void {
    this.#running.stop();
    rmSync(this.folder, { recursive: true, maxRetries: 10 });
  }

  get port(): number {
    return this.#running.port;
  }

  async call(method: string, path: string, body?: object, session?: SignInSession): Promise<Answer> {
    const response = await fetch(`http://localhost:${this.port}${path}`, {
      method,
      headers: session ? { Authorization: `Bearer ${session.access_token}` } : {},
      body: body instanceof FormData ? body : body && JSON.stringify(body),
    });
    const text = await response.text();
    return {
      status: response.status,
      headers: response.headers,
      body: text === '' ? null : JSON.parse(text),
    };
  }

  /** Requests a code and returns it as printed on the terminal. */
  async requestCode(email: string): Promise<string> {
    const terminal = vi.spyOn(console, 'log').mockImplementation(() => {});
    await this.call('POST', '/api/v1/auth/request-otp', { email });
    const [, code = ''] = /^Sign-in code for \S+: (\d{6})$/m.exec(terminal.mock.lastCall?.[0]) ?? [];
    terminal.mockRestore();
    return code;
  }

  verify(email: string, token: string): Promise<Answer> {
    return this.call('POST', '/auth/v1/verify', { email, token, type: 'email' });
  }

  async signIn(email = 'anna@example.com'): Promise<SignInSession> {
    return (await this.verify(email, await this.requestCode(email))).body;
  }

  async createChat(session: SignInSession): Promise<ChatSummary> {
    const { body: project } = await this.call('POST', '/api/v1/projects', { name: 'House' }, session);
    return (await this.call('POST', `/api/v1/projects/${project.id}/chats`, {}, session)).body;
  }

  openChat(chat: ChatSummary, session: SignInSession, query: Record<string, string> = {}): Promise<ChatPage> {
    const address = new URL(`ws://localhost:${this.port}/ws/chats/${chat.id}`);
    address.search = String(
      new URLSearchParams({ token: session.access_token, machine_id: 'machine', ...query }),
    );
    return ChatPage.open(address);
  }
}
