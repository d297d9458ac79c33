import { existsSync } from 'node:fs';
import { isRecord } from '../../../shared/isRecord';
import type { RunProcess } from '../process';
import { numberOf, textOf } from './helperAnswer';
import { createHelperFiles, type HelperFiles, type HelperPlaces } from './helperFiles';
import { createHelperProgram, options } from './helperProgram';
import {
  type ControlTree,
  elementsOf,
  type HelperProbe,
  type HelperWindow,
  type PressResult,
  type ProcessIntegrity,
  type ResolvedApp,
  rectangleOf,
  windowsOf,
} from './helperRecords';
import { createWindowCaptures, type DevBlockFile, type WindowCaptures } from './windowCaptures';

/**
 * Reads and presses the controls of other apps, through a native program that runs once for each call. All
 * fail with a `ToolError`. A process id to skip is our own, so that our windows are left out.
 */
export interface WindowHelper extends HelperFiles, WindowCaptures {
  /** Throws why app control is not possible here; else answers the program. */
  requireWindowHelper(): string;
  resolveApp(name: string, skipPid?: number): Promise<ResolvedApp>;
  helperWindows(filter: {
    readonly owner?: string;
    readonly bundle?: string;
    readonly skipPid?: number;
  }): Promise<readonly HelperWindow[]>;
  controlTree(windowId: number): Promise<ControlTree>;
  /** Presses the control with this index, or the one at this point of the window. */
  pressWindowControl(press: {
    readonly windowId: number;
    readonly elementIndex?: number;
    readonly x?: number;
    readonly y?: number;
    /** The label that the control should bear. */
    readonly expected?: string;
  }): Promise<PressResult>;
  processIntegrity(pid: number): Promise<ProcessIntegrity>;
  helperProbe(): Promise<HelperProbe>;
}

export interface WindowHelperNeeds extends HelperPlaces {
  readonly platform: NodeJS.Platform;
  readonly runProcess: RunProcess;
  readonly env?: NodeJS.ProcessEnv;
}

export function createWindowHelper({
  platform,
  runProcess,
  env = process.env,
  ...places
}: WindowHelperNeeds): WindowHelper {
  const files = createHelperFiles(platform, places, env);
  const program = createHelperProgram(platform, runProcess, files.helperExecutable);
  const devBlockFile: DevBlockFile = (name) => !places.app.packaged && existsSync(env[name] ?? '');

  return {
    ...files,
    ...createWindowCaptures({ platform, runProcess, program, devBlockFile }),
    requireWindowHelper: program.requireWindowHelper,

    async resolveApp(app, skipPid) {
      const answer = await program.ask('resolve', ...options({ app, 'skip-pid': skipPid }));
      return {
        bundleId: textOf(answer.bundle_id),
        name: textOf(answer.name) || app,
        pid: numberOf(answer.pid),
        windows: windowsOf(answer.windows),
      };
    },

    async helperWindows({ owner, bundle, skipPid }) {
      const answer = await program.ask('windows', ...options({ owner, bundle, 'skip-pid': skipPid }));
      return windowsOf(answer.windows);
    },

    async controlTree(windowId) {
      const { frame, elements } = await program.ask('tree', ...options({ window: windowId }));
      return { frame: rectangleOf(isRecord(frame) ? frame : {}), elements: elementsOf(elements) };
    },

    async pressWindowControl({ windowId, elementIndex, x, y, expected }) {
      const point = x === undefined || y === undefined ? {} : { x, y };
      const answer = await program.ask(
        'press',
        ...options({ window: windowId, index: elementIndex, ...point, expected }),
      );
      return {
        pressed: textOf(answer.pressed) || 'AXPress',
        role: textOf(answer.role),
        title: textOf(answer.title),
        index: numberOf(answer.index),
        focused: answer.focused === true,
        windowId: numberOf(answer.window_id) || windowId,
      };
    },

    async processIntegrity(pid) {
      const answer = await program.ask('integrity', ...options({ pid }));
      return {
        pid,
        exists: answer.exists === true,
        integrity: textOf(answer.integrity) || 'unknown',
        self: textOf(answer.self) || 'unknown',
        elevatedSelf: answer.elevated_self === true,
        blocked: answer.blocked === true || devBlockFile('DOLVA_DEV_ELEVATION_BLOCK_FILE'),
      };
    },

    async helperProbe() {
      const answer = await program.ask('probe');
      const isBlocked = devBlockFile('DOLVA_DEV_CAPTURE_BLOCK_FILE');
      return {
        uia: answer.uia === true,
        capture: isBlocked ? 'blank' : textOf(answer.capture) || 'failed',
        captureError: textOf(answer.capture_error),
        inputDesktop: answer.input_desktop === true,
        elevatedSelf: answer.elevated_self === true,
      };
    },
  };
}
