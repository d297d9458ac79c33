import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket as NodeWebSocket } from 'ws';
import { CallJournal } from '../../../../main/agent/tools/CallJournal';
import { ToolResultCache } from '../../../../main/agent/tools/toolResultCache';
import { AnswerLog } from '../../../../main/answers';
import { UnsentMessages } from '../../../../main/unsent';
import { TestService } from '../../../../service/testing/TestService';
import type { Stop } from '../../../../shared/lifecycle';
import type { ChatSummary, SignInSession } from '../../../../shared/protocol/rest';
import type { ToolExecRequest, ToolExecResult } from '../../../../shared/records/tools';
import { ScriptedShell } from '../../../../shell/scripted/ScriptedShell';
import { isOpenGate } from '../runs/gates';
import { resetEventBuffer } from '../runs/history';
import type { ChatSession } from '../sessionTypes';
import { fakeCore } from '../testing/fakeCore';
import { quickTime } from '../testing/quickTime';
import { scriptedChats } from '../testing/scriptedChats';
import { flushMessages } from '../unsent/keptMessages';
import { createChatSessions } from './createChatSessions';

/** A run that needs an approval, a tool call on this computer and an answer. */
const SCENARIO = {
  steps: [
    { send: [{ type: 'approval.request', call_id: 'may', kind: 'install', detail: 'LibreOffice' }] },
    { wait: { type: 'approval.response', call_id: 'may', approved: true }, within_ms: 600_000 },
    {
      send: [
        { type: 'tool.exec_request', call_id: 'do', kind: 'shell_call', payload: { commands: ['install'] } },
      ],
    },
    { wait: { type: 'tool.exec_result', call_id: 'do' }, within_ms: 600_000 },
    { send: [{ type: 'tool.result', call_id: 'do', ok: true, summary: 'Done' }] },
    { send: [{ type: 'user.question', call_id: 'ask', question: 'Which roof?', options: null }] },
    { wait: { type: 'user.answer', call_id: 'ask', answers: ['Flat'] }, within_ms: 600_000 },
    { send: [{ type: 'user.answered', call_id: 'ask', answers: ['Flat'] }] },
    { send: [{ type: 'message.completed', content: 'Thank you.' }] },
  ],
};

type Trouble = 'the connection breaks' | 'the page reloads' | 'the core crashes';

let folder: string;
let service: TestService;
let session: SignInSession;
let stopClock: Stop;

beforeEach(async () => {
  stopClock = quickTime();
  folder = mkdtempSync(join(tmpdir(), 'dolva-moments-'));
  writeFileSync(join(folder, 'all.json'), JSON.stringify(SCENARIO));
  service = await TestService.start({ scenariosFolder: folder, accessMs: 2 ** 30 });
  session = await service.signIn();
});

afterEach(() => {
  stopClock();
  service.end();
  rmSync(folder, { recursive: true });
  vi.unstubAllGlobals();
});

const read = async (path: string) => (await service.call('GET', `/api/v1${path}`, undefined, session)).body;

/** A computer with the app, where something goes wrong at a chosen frame in either direction. */
class Computer {
  readonly commands: string[] = [];
  /** Ids of the requests that the user answered. Each must be asked only once. */
  readonly answers: string[] = [];
  framesLeft: number;
  /** Resolves when everything that was sent has arrived. */
  late = Promise.resolve();
  #userData = mkdtempSync(join(folder, 'data-'));
  #page!: ReturnType<Computer['openPage']>;
  #core!: { readonly cache: ToolResultCache; readonly journal: CallJournal; readonly unsent: UnsentMessages };

  constructor(
    readonly chat: ChatSummary,
    readonly trouble: Trouble,
    /** Whether the frame is lost with the connection. Otherwise it is the last one that arrives. */
    readonly isLost: boolean,
    at: number,
  ) {
    this.framesLeft = at;
    this.startCore();
    this.#page = this.openPage();
  }

  startCore(): void {
    const core = {
      cache: new ToolResultCache(),
      journal: new CallJournal(this.#userData),
      unsent: new UnsentMessages(this.#userData),
    };
    this.#core = core;
    const { page } = new ScriptedShell().windows.createMain();
    const run = async (request: ToolExecRequest): Promise<ToolExecResult> => {
      this.commands.push(request.call_id);
      await wait(2);
      return { ok: true, result: { output: [], max_output_length: 100 } };
    };
    const exec = (request: ToolExecRequest) =>
      core.cache.resultOf(request, () => core.journal.once(request, () => run(request)));
    const unsent = {
      take: async (place: string) => structuredClone(core.unsent.take(page, place)),
      claim: async (place: string, key: string) => structuredClone(core.unsent.claim(page, place, key)),
      keep: (place: string, key: string, message: unknown) => core.unsent.keep(page, place, key, message),
    };
    const log = new AnswerLog(this.#userData);
    const answers = {
      all: async () => log.handlers.ANSWERS_ALL({} as never),
      keep: (id: string, answer: unknown) => log.keep(id, answer),
    };
    vi.stubGlobal('dolva', fakeCore({ tools: { exec }, unsent, answers }).api);
  }

  openPage() {
    const { environment } = scriptedChats();
    const lines = new Set<NodeWebSocket>();
    let isGone = false;
    let hasFailed = false;
    const computer = this;
    class Line extends NodeWebSocket {
      override send(text: string): void {
        computer.pass(
          () => super.send(text),
          () => computer.sendLate(text),
        );
      }

      override emit(event: string, ...args: unknown[]): boolean {
        if (event !== 'message') return super.emit(event, ...args);
        // A closed connection delivers nothing more, even if some frames have already been received.
        if (this.readyState === this.OPEN) computer.pass(() => super.emit(event, ...args));
        return true;
      }
    }
    const online = <Args extends readonly unknown[], Result>(ask: (...args: Args) => Promise<Result>) => {
      return async (...args: Args) => {
        if (isGone) throw new Error('The page is gone.');
        return ask(...args);
      };
    };
    const store = createChatSessions({
      ...environment,
      page: {
        ...environment.page,
        socketBase: () => `ws://localhost:${service.port}`,
        openWebSocket(address) {
          if (isGone) throw new Error('The page is gone.');
          const line = new Line(address);
          lines.add(line);
          return line as unknown as WebSocket;
        },
      },
      accessToken: async () => (isGone ? null : session.access_token),
      userId: () => (isGone ? null : session.user.id),
      appInfo: () => ({ ...environment.appInfo(), info: { machine_id: 'machine' } as never }),
      service: {
        chats: {
          messages: online((id) => read(`/chats/${id}/messages`)),
          runs: online((id) => read(`/chats/${id}/runs`)),
        },
        runs: {
          get: online((id) => read(`/runs/${id}`)),
          events: online(async (id) => {
            // The first request of each page fails.
            if (!hasFailed) {
              hasFailed = true;
              throw new Error('Too busy.');
            }
            return read(`/runs/${id}/events?tool_calls=300`);
          }),
        },
        uploads: environment.service.uploads,
      },
    });
    return {
      store,
      cut: () => {
        for (const line of lines) line.terminate();
      },
      end: () => {
        isGone = true;
        for (const line of lines) line.terminate();
        const { sessions, closeAll } = store.getState();
        closeAll();
        for (const { runs } of Object.values(sessions)) {
          for (const id of Object.keys(runs)) resetEventBuffer(id);
        }
      },
    };
  }

  pass(frame: () => void, atLast = frame): void {
    const isMoment = this.framesLeft-- === 0;
    if (!isMoment) frame();
    else if (!this.isLost) atLast();
    if (isMoment) this.goWrong();
  }

  /** Delivers a frame a while after its connection broke. */
  sendLate(text: string): void {
    this.late = new Promise((resolve) => setTimeout(resolve, 4_000)).then(async () => {
      const page = await service.openChat(this.chat, session);
      page.socket.send(text);
      await page.leave();
    });
  }

  goWrong(): void {
    this.#page.cut();
    if (this.trouble === 'the connection breaks') return;
    // A page has time to save what was typed. A process that crashes has not.
    if (this.trouble === 'the page reloads') flushMessages();
    else vi.stubGlobal('dolva', fakeCore().api);
    flushMessages();
    this.#page.end();
    this.#core.cache.clear();
    if (this.trouble === 'the core crashes') this.startCore();
    this.#page = this.openPage();
    void this.open();
  }

  open(): Promise<void> {
    return this.#page.store.getState().openChat(this.chat.id, null);
  }

  get session(): ChatSession | undefined {
    const { flushFrames } = this.#page.store.getState();
    flushFrames();
    return this.#page.store.getState().sessions[this.chat.id];
  }

  /** Does what a user would do who checks the chat regularly, until the run has completed. */
  async work(): Promise<void> {
    const { setDraft } = this.#page.store.getState();
    await this.open();
    setDraft(this.chat.id, 'scenario all');
    for (let checks = 0; checks < 2_000; checks++) {
      await wait(2);
      const shown = this.session;
      const actions = this.#page.store.getState();
      if (!shown?.messagesLoaded) continue;
      const run = Object.values(shown.runs).at(-1);
      if (shown.draft && !shown.sending) await actions.sendMessage(this.chat.id);
      else if (run?.status === 'completed' && !shown.pendingClientRunId) return;
      const gate = run?.steps.find(isOpenGate);
      if (!run || !gate) continue;
      this.answers.push(gate.id);
      if (gate.type === 'approval') actions.respondApproval(this.chat.id, run.id, gate.id, true, 'backend');
      else actions.answerQuestion(this.chat.id, run.id, gate.id, 'Flat');
    }
    throw new Error(`It hangs: ${JSON.stringify(this.session)}`);
  }

  end(): void {
    this.#page.end();
    this.#core.cache.clear();
  }
}

test.each<[Trouble, string, boolean]>([
  ['the connection breaks', 'before', true],
  ['the connection breaks', 'after', false],
  ['the page reloads', 'before', true],
  ['the page reloads', 'after', false],
  ['the core crashes', 'before', true],
  ['the core crashes', 'after', false],
])('if %s %s any frame, everything still happens exactly once', async (trouble, _when, isLost) => {
  for (let at = 0, isOver = false; !isOver; at++) {
    const chat = await service.createChat(session);
    const computer = new Computer(chat, trouble, isLost, at);
    const moment = `frame ${at}`;
    await computer.work().catch((error) => {
      throw new Error(`${moment}: ${error.message}`);
    });
    isOver = computer.framesLeft >= 0;
    await computer.late;
    const { items: runs } = await read(`/chats/${chat.id}/runs`);
    const { items: messages } = await read(`/chats/${chat.id}/messages`);
    expect(runs, moment).toMatchObject([{ status: 'completed' }]);
    expect(messages, moment).toHaveLength(2);
    expect(computer.commands, moment).toHaveLength(1);
    expect(computer.answers, moment).toHaveLength(2);
    const stored = messages.map(({ id }: ChatSummary) => id);
    // An incomplete history is loaded again.
    await vi.waitFor(() =>
      expect(
        computer.session?.messages.map(({ id }) => id),
        moment,
      ).toEqual(stored),
    );
    computer.end();
  }
});
