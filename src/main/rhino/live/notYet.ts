import type { RhinoEditorCalls, RhinoLive } from '../parts';

const MESSAGE = 'The link to Rhino is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;

export function createRhinoLive(): RhinoLive {
  return {
    watchRhinoDocument: async (path) => ({
      ...{ path, state: 'offline', message: MESSAGE, revision: null, agentBusy: false, port: null },
      ...{ serial: null, session: null, counter: 0, modified: false, command: null, outdated: false },
    }),
    unwatchRhinoDocument: async () => {},
    stopAllRhinoLiveLinks: async () => {},
    rhinoEditExpectation: () => null,
  };
}

export function createRhinoEditorCalls(): RhinoEditorCalls {
  return {
    rhinoReadCall: async () => OFFLINE,
    rhinoUiCall: async () => OFFLINE,
    rhinoEditCall: async () => OFFLINE,
    rhinoOpsCall: async () => OFFLINE,
  };
}
