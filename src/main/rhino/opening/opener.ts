import type { RhinoOpenAnswer } from '../../../shared/cad/rhino/link';
import { kindAt } from '../../../shell/kindAt';
import { startDetached } from '../../os/startDetached';
import type { RhinoBridge } from '../bridge';
import type { RhinoFacts } from '../facts';
import type { RhinoPlugin } from '../plugin/plugin';

/** Time in ms that Rhino may take after its launch to report the file as open. */
const STARTING_MS = 45_000;
const OPEN_MS = 30_000;
const TO_FRONT_MS = 10_000;
const MAC_OPEN = '/usr/bin/open';

export interface RhinoOpener {
  openInRhino(path: string, options: { readonly force: boolean }): Promise<RhinoOpenAnswer>;
  /** Brings Rhino to the front if the system lets a program do that. */
  bringRhinoToFront(): Promise<void>;
}

interface OpenerParts {
  readonly bridge: Pick<RhinoBridge, 'documents'>;
  readonly plugin: Pick<RhinoPlugin, 'findRhino' | 'isRhinoPluginInstalled'>;
}

export function createRhinoOpener(
  { platform, runProcess }: Pick<RhinoFacts, 'platform' | 'runProcess'>,
  { bridge, plugin }: OpenerParts,
  start = startDetached,
): RhinoOpener {
  const startedAt = new Map<string, number>();

  /** Starts Rhino with a file. Returns null, or the reason why that failed. */
  const launchRhinoWithFile = async (program: string, path: string): Promise<string | null> => {
    if (platform !== 'darwin') return start(program, [path]);
    const args = ['-g', '-a', program, path];
    const ended = await runProcess({ file: MAC_OPEN, args, timeoutMs: OPEN_MS });
    if (ended.exit_code === 0) return null;
    return ended.stderr.trim() || ended.stdout.trim() || `open exited with code ${ended.exit_code}`;
  };

  return {
    async openInRhino(path, { force }) {
      if ((await bridge.documents.find(path)).status === 'open') {
        startedAt.delete(path);
        return { status: 'held' };
      }
      const program = await plugin.findRhino();
      if (!program) return { status: 'no_rhino' };
      if ((await kindAt(path)) === null)
        return { status: 'failed', message: 'This file is not on this computer.' };
      if (!force) {
        if (!(await plugin.isRhinoPluginInstalled())) return { status: 'no_addon' };
        if (Date.now() - (startedAt.get(path) ?? 0) < STARTING_MS) return { status: 'opening' };
      }
      startedAt.set(path, Date.now());
      const problem = await launchRhinoWithFile(program, path);
      if (problem === null) return { status: 'opening' };
      startedAt.delete(path);
      return { status: 'failed', message: `Could not start Rhino: ${problem}` };
    },
    async bringRhinoToFront() {
      const program = platform === 'darwin' ? await plugin.findRhino() : null;
      if (program) await runProcess({ file: MAC_OPEN, args: ['-a', program], timeoutMs: TO_FRONT_MS });
    },
  };
}
