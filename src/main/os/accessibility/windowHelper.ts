import { existsSync } from 'node:fs';
import { fieldsOf, numberOr, textOr } from '../../../shared/read';
import type { RunProcess } from '../process';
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
 * Reads and presses the controls of other apps. Runs a native program for each call. All methods throw a
 * `ToolError` if they fail. `skipPid` is our own process id, which excludes our own windows.
 */
export interface WindowHelper extends HelperFiles, WindowCaptures {
  /** Returns the path of the program. Throws if app control isn't possible, with the reason. */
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
    /** Label of the control. The program presses nothing if the control has another one. */
    readonly expected?: string;
    readonly signal?: AbortSignal;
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
        bundleId: textOr(answer.bundle_id, ''),
        name: textOr(answer.name, '') || app,
        pid: numberOr(answer.pid, 0),
        windows: windowsOf(answer.windows),
      };
    },

    async helperWindows({ owner, bundle, skipPid }) {
      const answer = await program.ask('windows', ...options({ owner, bundle, 'skip-pid': skipPid }));
      return windowsOf(answer.windows);
    },

    async controlTree(windowId) {
      const { frame, elements } = await program.ask('tree', ...options({ window: windowId }));
      return { frame: rectangleOf(fieldsOf(frame)), elements: elementsOf(elements) };
    },

    async pressWindowControl({ windowId, elementIndex, x, y, expected, signal }) {
      const point = x === undefined || y === undefined ? {} : { x, y };
      const answer = await program.press(
        options({ window: windowId, index: elementIndex, ...point, expected }),
        signal,
      );
      return {
        pressed: textOr(answer.pressed, '') || 'AXPress',
        role: textOr(answer.role, ''),
        title: textOr(answer.title, ''),
        index: numberOr(answer.index, 0),
        focused: answer.focused === true,
        windowId: numberOr(answer.window_id, 0) || windowId,
      };
    },

    async processIntegrity(pid) {
      const answer = await program.ask('integrity', ...options({ pid }));
      return {
        pid,
        exists: answer.exists === true,
        integrity: textOr(answer.integrity, '') || 'unknown',
        self: textOr(answer.self, '') || 'unknown',
        elevatedSelf: answer.elevated_self === true,
        blocked: answer.blocked === true || devBlockFile('DOLVA_DEV_ELEVATION_BLOCK_FILE'),
      };
    },

    async helperProbe() {
      const answer = await program.ask('probe');
      const isBlocked = devBlockFile('DOLVA_DEV_CAPTURE_BLOCK_FILE');
      return {
        uia: answer.uia === true,
        capture: isBlocked ? 'blank' : textOr(answer.capture, '') || 'failed',
        captureError: textOr(answer.capture_error, ''),
        inputDesktop: answer.input_desktop === true,
        elevatedSelf: answer.elevated_self === true,
      };
    },
  };
}
