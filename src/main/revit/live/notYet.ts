import type { RevitEditorCalls, RevitLive } from '../parts';

const MESSAGE = 'The link to Revit is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;
const REFUSED = { ok: false, code: 'offline', status: 0, message: MESSAGE } as const;

export function createRevitLive(): RevitLive {
  return {
    watchRevitDocument: async (path) => ({
      ...{ path, state: 'offline', message: MESSAGE, revision: null, agentBusy: false, port: null },
      ...{ document: 'closed', activeView: null, workshared: null, savedAt: null },
    }),
    unwatchRevitDocument: async () => {},
    stopAllRevitLiveLinks: async () => {},
    revitLiveState: () => null,
    markRevitEditorOp: () => () => {},
    markRevitSave: () => () => {},
    notePendingRevitUndo: () => {},
    adoptRevitRevision: () => {},
    noteRevitCreatedIds: () => {},
  };
}

export function createRevitEditorCalls(): RevitEditorCalls {
  return {
    revitReadCall: async () => REFUSED,
    revitUiCall: async () => REFUSED,
    revitEditCall: async () => OFFLINE,
    revitOpIds: () => [],
  };
}
