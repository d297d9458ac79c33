import { existsSync } from 'node:fs';
import { startDetached } from '../os/startDetached';
import type { RhinoBridge, RhinoFacts, RhinoOpener, RhinoPlugin } from './parts';
import { rhinoExePath } from './plugin';

/** For so long a Rhino that was started for a file may take until it lists it. */
const STARTING_MS = 45_000;
const OPEN_MS = 30_000;
const TO_FRONT_MS = 10_000;
const MAC_OPEN = '/usr/bin/open';
const MAC_NAME = 'Rhino 8';

interface OpenerParts {
  readonly bridge: Pick<RhinoBridge, 'documents'>;
  readonly plugin: Pick<RhinoPlugin, 'isRhinoInstalled' | 'isRhinoPluginInstalled'>;
}

export function createRhinoOpener(
  facts: Pick<RhinoFacts, 'platform' | 'env' | 'runProcess'>,
  { bridge, plugin }: OpenerParts,
  start = startDetached,
): RhinoOpener {
  const { platform, runProcess } = facts;
  const startedAt = new Map<string, number>();

  /** Null once it runs, else why it does not. */
  const launchRhinoWithFile = async (path: string): Promise<string | null> => {
    if (platform !== 'darwin') return start(rhinoExePath(facts), [path]);
    const args = ['-g', '-a', MAC_NAME, path];
    const ended = await runProcess({ file: MAC_OPEN, args, timeoutMs: OPEN_MS });
    if (ended.exit_code === 0) return null;
    return ended.stderr.trim() || ended.stdout.trim() || `open exited with code ${ended.exit_code}`;
  };

  return {
    async openInRhino(path, { force }) {
      if ((await bridge.documents.find(path)).is === 'open') {
        startedAt.delete(path);
        return { status: 'held' };
      }
      if (!plugin.isRhinoInstalled()) return { status: 'no_rhino' };
      if (!existsSync(path)) return { status: 'failed', message: 'This file is not on this computer.' };
      if (!force) {
        if (!(await plugin.isRhinoPluginInstalled())) return { status: 'no_addon' };
        if (Date.now() - (startedAt.get(path) ?? 0) < STARTING_MS) return { status: 'opening' };
      }
      startedAt.set(path, Date.now());
      const problem = await launchRhinoWithFile(path);
      if (problem === null) return { status: 'opening' };
      startedAt.delete(path);
      return { status: 'failed', message: `Could not start Rhino: ${problem}` };
    },
    async bringRhinoToFront() {
      if (platform !== 'darwin') return;
      await runProcess({ file: MAC_OPEN, args: ['-a', MAC_NAME], timeoutMs: TO_FRONT_MS });
    },
  };
}
