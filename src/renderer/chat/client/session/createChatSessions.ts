import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Environment } from '../environment';
import type { ChatSessions } from '../sessionTypes';
import { keepUnsent } from '../unsent/unsentOfChat';
import { gateActions } from './agent/gateActions';
import { ChatClient } from './ChatClient';
import { composerActions } from './composer/composer';
import { connectionActions } from './connection';
import { applyFrames } from './events/applyFrames';
import { runActions } from './runActions';
import { queueActions } from './sending/queue';
import { sendingActions } from './sending/sending';

export function createChatSessions(environment: Environment): StoreApi<ChatSessions> {
  return createStore<ChatSessions>()((setState, getState, api) => {
    const client = new ChatClient(environment, { getState, setState }, applyFrames);
    api.subscribe(({ sessions }, before) => {
      for (const session of Object.values(sessions)) {
        keepUnsent(client, session, before.sessions[session.chatId]);
      }
    });
    return {
      sessions: {},
      ...connectionActions(client),
      ...runActions(client),
      ...gateActions(client),
      ...composerActions(client),
      ...sendingActions(client),
      ...queueActions(client),
    };
  });
}
