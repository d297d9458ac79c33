import type { ChatMessage, RunFrame } from '../../../../shared/protocol/frames';
import type { ChatSummary, ModelCatalog, RunRecord } from '../../../../shared/protocol/rest';
import { ApiError } from '../../../app/backend/client';
import { existingFiles } from '../../../app/commands/existingFiles';
import type { Environment } from '../environment';
import { resetEventBuffer } from '../runs/history';
import { createChatSessions } from '../session/createChatSessions';
import type { ChatSession } from '../sessionTypes';
import { flushMessages } from '../unsent/keptMessages';
import { ScriptedSocket } from './ScriptedSocket';

/** Creates the chats of a page whose service, network and other stores are controlled by the test. */
export function scriptedChats() {
  const sockets: ScriptedSocket[] = [];
  const calls: (readonly unknown[])[] = [];
  /** Returns a function that records its calls. */
  const note =
    (name: string) =>
    (...args: readonly unknown[]): void => {
      calls.push([name, ...args]);
    };
  /** The data that the service has stored. */
  const stored = {
    messages: [] as ChatMessage[],
    runs: [] as RunRecord[],
    events: [] as RunFrame[],
    /** Number of events at the end of a run that are on its latest page. */
    pageSize: Number.POSITIVE_INFINITY,
  };
  const machine = { machine_id: '' };
  const settings = {
    autoApproved: null as string | null,
    shownChat: 'c' as string | null,
    models: null as ModelCatalog | null,
    approvalModeOf: (projectId: string | null): 'ask' | 'auto' =>
      projectId !== null && projectId === settings.autoApproved ? 'auto' : 'ask',
    subagentsEnabled: false,
    commandNotes: {} as ReturnType<Environment['settings']>['commandNotes'],
    setSubagentsEnabled: note('setSubagentsEnabled'),
    setComputer: note('setComputer'),
  };
  const chat: ChatSummary = {
    id: 'c',
    name: 'Chat',
    updated_at: '',
    commands: ['plan'],
    model: 'm',
    reasoning_effort: 'high',
  };

  const environment: Environment = {
    page: {
      socketBase: () => 'ws://service',
      openWebSocket(address) {
        const socket = new ScriptedSocket(address);
        sockets.push(socket);
        return socket.asWebSocket;
      },
      isHidden: () => false,
      onNextFrame: () => () => {},
      onOnline: () => () => {},
      onLeave: () => () => {},
    },
    service: {
      chats: {
        messages: async () => ({ items: [...stored.messages] }),
        runs: async () => ({ items: [...stored.runs] }),
      },
      runs: {
        async get(id) {
          const record = stored.runs.find((run) => run.id === id);
          if (!record) throw new ApiError(404, 'not_found', 'There is no such run.');
          return record;
        },
        async events(id, query) {
          const before = Number(query?.before_seq ?? Number.POSITIVE_INFINITY);
          const all = stored.events.filter(({ run_id, seq = 0 }) => run_id === id && seq < before);
          const items = all.slice(Math.max(0, all.length - stored.pageSize));
          return {
            items,
            last_seq: items.at(-1)?.seq ?? 0,
            has_more: items.length < all.length,
            oldest_seq: items[0]?.seq ?? null,
          };
        },
      },
      uploads: { upload: async (file) => ({ file_id: 'f', size: file.size, mime: file.type }) },
    },
    toast: {
      error: (text) => calls.push(['error', text]),
      warning: (text) => calls.push(['warning', text]),
      message: (text) => calls.push(['message', text]),
    },
    wordingOf: (error) => (error instanceof Error ? error.message : String(error)),
    accessToken: async () => 'token',
    onNewToken: () => () => {},
    userId: () => 'me',
    appInfo: () => ({
      // The chat client reads no other field.
      info: machine.machine_id ? (machine as ReturnType<Environment['appInfo']>['info']) : null,
      display: { width: 10, height: 5, scale: 1 },
      models: settings.models,
      async init() {
        machine.machine_id = 'here';
      },
      refreshPermissions: async () => null,
    }),
    settings: () => settings,
    projects: () => ({
      projects: [{ id: 'p', name: 'House', role: 'owner', updated_at: '' }],
      chatsByProject: { p: [chat] },
      localSources: () => [{ machine_id: 'here', path: '/house', kind: 'folder' }],
      localRoots: () => ['/house', '/site'],
      patchChat: async () => null,
      touchChat: note('touchChat'),
      bumpProjectCost: note('bumpProjectCost'),
      applyRemoteChatUpdate: note('applyRemoteChatUpdate'),
      applyChatCommands: note('applyChatCommands'),
      removeProjectLocally: note('removeProjectLocally'),
      readProject: async () => ({ kind: 'gone' }),
    }),
    members: () => ({
      people: {},
      async load() {
        calls.push(['loadMembers']);
        return [];
      },
      forget: note('forgetMembers'),
    }),
    commands: {
      split: (ids) => ({
        builtIn: ids.filter((id) => !id.startsWith('my-')),
        mine: ids.filter((id) => id.startsWith('my-')),
      }),
      library: () => [],
      active: () => [],
      setActive: async (...args) => note('setActive')(...args),
      payloads: async () => [],
      existingFiles,
    },
    shownChat: () => settings.shownChat,
    onShownChatChange: () => () => {},
    openFiles: () => [],
    openFileTab: note('openFileTab'),
    announceRunEnded: note('announceRunEnded'),
    countRequest: note('countRequest'),
  };

  const store = createChatSessions(environment);
  const actions = store.getState();

  return {
    environment,
    store,
    actions,
    stored,
    settings,
    calls,
    sockets,
    /** The latest connection. */
    get socket(): ScriptedSocket {
      const socket = sockets.at(-1);
      if (!socket) throw new Error('The chat has no connection.');
      return socket;
    },
    /** The session after applying every frame that has arrived. */
    get session(): ChatSession {
      actions.flushFrames();
      const session = store.getState().sessions.c;
      if (!session) throw new Error('The chat is not open.');
      return session;
    },
    async open(): Promise<void> {
      await actions.openChat('c', 'p');
      sockets.at(-1)?.open();
    },
    /** Closes everything that a test has left open. */
    end(): void {
      actions.flushFrames();
      actions.closeChat('c');
      flushMessages();
      for (const id of Object.keys(store.getState().sessions.c?.runs ?? {})) resetEventBuffer(id);
    },
  };
}

export type ScriptedChats = ReturnType<typeof scriptedChats>;
