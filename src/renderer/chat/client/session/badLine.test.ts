import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WebSocket as NodeWebSocket } from 'ws';
import { TestService } from '../../../../service/testing/TestService';
import type { Stop } from '../../../../shared/lifecycle';
import type { SignInSession } from '../../../../shared/protocol/rest';
import { applyRunEvent } from '../runs/applyRunEvent';
import { newAgentRun } from '../runs/newRun';
import type { RunStep } from '../runTypes';
import { fakeCore } from '../testing/fakeCore';
import { quickTime } from '../testing/quickTime';
import { scriptedChats } from '../testing/scriptedChats';
import { createChatSessions } from './createChatSessions';

/** A connection that carries a number of frames in either direction, and breaks at the next one. */
class BadLine extends NodeWebSocket {
  framesLeft = 0;
  isBroken = false;

  override send(text: string): void {
    if (this.#carries()) super.send(text);
  }

  override emit(event: string, ...args: unknown[]): boolean {
    return (event !== 'message' || this.#carries()) && super.emit(event, ...args);
  }

  #carries(): boolean {
    if (this.framesLeft-- > 0) return true;
    this.isBroken = true;
    this.terminate();
    return false;
  }
}

const MESSAGES = Array.from({ length: 12 }, (_, at) => `run echo ${at}`);

let service: TestService;
let session: SignInSession;
let stopClock: Stop;
const exec = vi.fn();

beforeEach(async () => {
  const output = [{ stdout: 'done', stderr: '', outcome: { type: 'exit', exit_code: 0 } }];
  exec.mockResolvedValue({ ok: true, result: { output, max_output_length: 100 } });
  vi.stubGlobal('dolva', fakeCore({ tools: { exec } }).api);
  stopClock = quickTime();
  service = await TestService.start({ accessMs: 2 ** 30 });
  session = await service.signIn();
});

afterEach(() => {
  stopClock();
  service.end();
  vi.unstubAllGlobals();
});

async function read(path: string) {
  return (await service.call('GET', `/api/v1${path}`, undefined, session)).body;
}

/** Returns what a user sees of the steps. Streamed reasoning has other ids than stored reasoning. */
function shown(steps: readonly RunStep[] = []) {
  return steps.map((step) => [
    step.type,
    'text' in step ? step.text : step.id,
    'status' in step && step.status,
  ]);
}

it('loses and duplicates nothing', async () => {
  const chat = await service.createChat(session);
  const onlooker = await service.openChat(chat, session, { machine_id: 'onlooker' });
  const { environment, calls, settings } = scriptedChats();
  settings.autoApproved = 'p';
  let connections = 0;
  const store = createChatSessions({
    ...environment,
    page: {
      ...environment.page,
      socketBase: () => new URL(onlooker.socket.url).origin,
      openWebSocket(address) {
        const line = new BadLine(address);
        line.framesLeft = 1 + ((connections++ * 7) % 37);
        line.on('close', () => {
          // The client has already replaced a line that it closed itself.
          if (line.isBroken) setTimeout(() => store.getState().reconnectAll());
        });
        return line as unknown as WebSocket;
      },
    },
    accessToken: async () => session.access_token,
    userId: () => session.user.id,
    service: {
      chats: { messages: (id) => read(`/chats/${id}/messages`), runs: (id) => read(`/chats/${id}/runs`) },
      runs: { get: (id) => read(`/runs/${id}`), events: (id) => read(`/runs/${id}/events?tool_calls=300`) },
      uploads: environment.service.uploads,
    },
  });
  const { openChat, sendMessage, setDraft, flushFrames, closeChat } = store.getState();
  const now = () => {
    flushFrames();
    const state = store.getState().sessions[chat.id];
    if (!state) throw new Error('The chat is not open.');
    return state;
  };

  await openChat(chat.id, 'p');
  for (const message of MESSAGES) {
    setDraft(chat.id, message);
    await sendMessage(chat.id);
    await vi.waitFor(() => expect(now()).toMatchObject({ queue: [], activeRunId: null }));
  }

  expect(connections).toBeGreaterThan(MESSAGES.length);
  expect(exec).toHaveBeenCalledTimes(MESSAGES.length);
  const { items: messages } = await read(`/chats/${chat.id}/messages`);
  expect(now().messages.map(({ id }) => id)).toEqual(messages.map(({ id }: { id: string }) => id));
  expect(now().messages.flatMap(({ role, content }) => (role === 'user' ? content : []))).toEqual(MESSAGES);
  for (const run of Object.values(now().runs)) {
    const { items } = await read(`/runs/${run.id}/events?tool_calls=300`);
    const stored = items.reduce(applyRunEvent, newAgentRun({ id: run.id, chat_id: chat.id }));
    expect(shown(run.steps)).toEqual(shown(stored.steps));
  }
  expect(calls.filter(([name]) => name === 'announceRunEnded')).toHaveLength(MESSAGES.length);
  closeChat(chat.id);
});
