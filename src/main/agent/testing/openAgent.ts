import { join } from 'node:path';
import { afterEach } from 'vitest';
import { Owner } from '../../../shared/lifecycle';
import type { TerminalChunk, ToolExecContext, ToolExecRequest } from '../../../shared/records/tools';
import { ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { createApp } from '../../app';
import { createBackend } from '../../backend';
import { createModelIndex } from '../../models/modelIndex/notYet';
import { installHelper } from '../../os/accessibility/testing/installHelper';
import { createDesktop, type DesktopNeeds } from '../../os/desktop';
import { runProcess } from '../../os/process';
import { createPlugins } from '../../plugins';
import { createRevit } from '../../revit/notYet';
import { createRhino } from '../../rhino/notYet';
import { createArchicad } from '../../services/archicad';
import { SettingsStore } from '../../settings';
import { createAgent } from '../agent';
import type { AgentNeighbours } from '../neighbours';
import { temporaryFolder } from './temporaryFolder';

const owners: Owner[] = [];
afterEach(() => {
  for (const owner of owners.splice(0)) owner.end();
});

export function openWindow() {
  return new ScriptedShell().windows.createMain();
}

/**
 * The agent's hands in a home folder of their own, taken down with the test. Where there can be a native
 * helper, the folder `ax` holds one for tests.
 */
export function openAgent(
  neighbours: Partial<AgentNeighbours & DesktopNeeds> = {},
  platform = process.platform,
) {
  const home = temporaryFolder();
  const owner = new Owner('agent under test');
  owners.push(owner);
  const settings = new SettingsStore(join(home, 'settings'));
  // Commands run in a login shell, which would read the start files of whoever runs the tests.
  const env = { ...process.env, HOME: home };
  const shell = new ScriptedShell({ folders: { home, userData: home, resources: home }, packaged: true });
  if (platform !== 'linux')
    installHelper(join(home, 'ax'), platform === 'win32' ? 'dolva-ax.exe' : 'dolva-ax');
  const archicad = createArchicad();
  const plugins = createPlugins({
    ...{ settings, userData: home, backend: createBackend(), archicad },
    ...{ revit: createRevit({ home }), rhino: createRhino({ platform, home }) },
    modelIndex: createModelIndex(home),
  });
  const window = shell.windows.createMain();
  const windows = { mainWindows: () => [window] };
  const agent = createAgent(
    { platform, home, settings, windows, owner, env },
    {
      ...createDesktop({ platform, shell, owner, runProcess, anyGateOpen: () => false, ...neighbours }),
      runProcess,
      askBackend: async () => null,
      openPath: createApp({ shell, settings, platform, home, archicad }).openPath,
      plugins: () => plugins,
      anyRunsActive: () => false,
      keepRevitExtension: () => false,
      ...neighbours,
    },
  );

  let calls = 0;
  /** Sends a tool call as a page does, each under an id of its own. */
  const call = (
    kind: string,
    payload: Record<string, unknown>,
    { call_id, ...ctx }: Partial<ToolExecContext & { call_id: string }> = {},
  ) => {
    calls += 1;
    const request = {
      ...{ call_id: call_id ?? `call_${calls}`, kind, payload },
      ctx: { project_id: null, roots: [home], run_id: 'run_1', chat_id: 'chat_1', ...ctx },
    };
    return agent.execToolCall(request as ToolExecRequest, window); // Pages may send kinds that nobody knows.
  };
  const run = (...commands: string[]) => call('shell_call', { commands });

  return { agent, shell, settings, window, home, owner, call, run };
}

export function chunksOf(window: ReturnType<typeof openWindow>): readonly TerminalChunk[] {
  return window.page.pushed
    .filter(([channel]) => channel === 'TOOL_TERMINAL_DATA')
    .map(([, chunk]) => chunk as TerminalChunk); // The channel carries nothing else.
}
