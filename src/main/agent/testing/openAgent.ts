import { join } from 'node:path';
import { afterEach } from 'vitest';
import { Notice, Owner } from '../../../shared/lifecycle';
import type { TerminalChunk, ToolExecContext, ToolExecRequest } from '../../../shared/records/tools';
import { ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { AnswerLog } from '../../answers';
import { createApp } from '../../app';
import { noArchicad } from '../../archicad/testing/noArchicad';
import { createBackend } from '../../backend';
import { createModelIndex } from '../../modelIndex/createModelIndex';
import { installHelper } from '../../os/accessibility/testing/installHelper';
import { createDesktop, type DesktopNeeds } from '../../os/desktop';
import { runProcess } from '../../os/process';
import { createPlugins } from '../../plugins';
import { createProjectRoots } from '../../projectFolders/projectRoots';
import { createRevit } from '../../revit/revit';
import { testFacts as revitFacts } from '../../revit/testing/facts';
import { createRhino } from '../../rhino/rhino';
import { testFacts as rhinoFacts } from '../../rhino/testing/facts';
import { SettingsStore } from '../../settings';
import { UnsentMessages } from '../../unsent';
import { type AgentNeeds, createAgent } from '../agent';
import { createModelLook } from '../tools/modelLook/modelLook';
import { temporaryFolder } from './temporaryFolder';

const owners: Owner[] = [];
afterEach(() => {
  for (const owner of owners.splice(0)) owner.end();
});

export function openWindow() {
  return new ScriptedShell().windows.createMain();
}

/**
 * Starts an agent in a temporary home folder, which is deleted after the test. On platforms with a native
 * helper, the folder `ax` contains one for tests.
 */
export function openAgent(
  changes: Partial<AgentNeeds & Pick<DesktopNeeds, 'anyGateOpen'>> = {},
  platform = process.platform,
) {
  const home = temporaryFolder();
  const owner = new Owner('agent under test');
  owners.push(owner);
  const settings = new SettingsStore(join(home, 'settings'));
  const shell = new ScriptedShell({ folders: { home, userData: home, resources: home }, packaged: true });
  if (platform !== 'linux')
    installHelper(join(home, 'ax'), platform === 'win32' ? 'dolva-ax.exe' : 'dolva-ax');
  const window = shell.windows.createMain();
  const archicad = noArchicad();
  const backend = createBackend();
  const revit = createRevit(revitFacts({ home, platform }));
  const windows = { mainWindows: () => [window] };
  const modelIndex = createModelIndex({
    platform,
    home,
    windows,
    hasPlugin: async () => false,
    projectRoots: createProjectRoots(settings),
    adapters: [],
  });
  const agent = createAgent({
    platform,
    home,
    userData: join(home, 'settings'),
    settings,
    owner,
    runProcess,
    backend,
    // Commands run in a login shell, which would otherwise read the start files of the user who runs the
    // tests.
    env: { ...process.env, HOME: home },
    windows,
    app: createApp({ shell, settings, platform, home, archicad }),
    desktop: createDesktop({
      platform,
      shell,
      owner,
      runProcess,
      anyGateOpen: () => false,
      mainWindows: windows.mainWindows,
      ...changes,
    }),
    plugins: createPlugins({
      settings,
      userData: home,
      backend,
      archicad,
      revit,
      modelIndex,
      rhino: createRhino(rhinoFacts({ home, platform })),
    }),
    modelIndex,
    modelLook: createModelLook(),
    runs: { anyRunsActive: () => false, windowShowing: () => null, onAbandoned: new Notice() },
    keepRevitExtension: () => false,
    moveToTrash: shell.system.moveToTrash,
    unsent: new UnsentMessages(join(home, 'settings')),
    answers: new AnswerLog(join(home, 'settings')),
    ...changes,
  });

  let calls = 0;
  /** Sends a tool call in the same way as a page. Each call has an id of its own. */
  const call = (
    kind: string,
    payload: Record<string, unknown>,
    { call_id, ...ctx }: Partial<ToolExecContext & { call_id: string }> = {},
  ) => {
    calls += 1;
    const request = {
      call_id: call_id ?? `call_${calls}`,
      kind,
      payload,
      ctx: { project_id: null, roots: [home], run_id: 'run_1', chat_id: 'chat_1', ...ctx },
    };
    return agent.execToolCall(request as ToolExecRequest, window); // Pages may send unknown kinds.
  };
  const run = (...commands: string[]) => call('shell_call', { commands });

  return { agent, shell, settings, window, home, owner, call, run };
}

export function chunksOf(window: ReturnType<typeof openWindow>): readonly TerminalChunk[] {
  return window.page.pushed
    .filter(([channel]) => channel === 'TOOL_TERMINAL_DATA')
    .map(([, chunk]) => chunk as TerminalChunk); // This channel carries only chunks.
}
