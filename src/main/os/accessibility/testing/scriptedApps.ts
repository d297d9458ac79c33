import { writeFileSync } from 'node:fs';
import type { ProcessResult, RunProcess } from '../../process';
import { pngOf } from './installHelper';

interface ScriptedApp {
  /** Name of the app, also used as the owner in the list of windows. */
  readonly name: string;
  readonly bundle?: string;
  readonly pid: number;
  readonly windows: readonly { readonly id: number; readonly width: number; readonly height: number }[];
}

const BUTTON = { index: 3, role: 'Button', title: "Don't save", x: 812.4, y: 44, width: 64, height: 28 };

/** Simulates apps with windows, and the native helper that controls them. */
export function scriptedApps(apps: readonly ScriptedApp[]) {
  const calls: string[] = [];
  /** Controls of all windows. Tests may change them at any time. */
  const controls: (typeof BUTTON)[] = [BUTTON];

  const answers: Readonly<Record<string, (options: Readonly<Record<string, string | undefined>>) => object>> =
    {
      resolve: ({ app = '', 'skip-pid': skipped }) => {
        const wanted = app.toLowerCase().replace('.exe', '');
        const found = apps.find(
          ({ name, bundle, pid }) => [name.toLowerCase(), bundle].includes(wanted) && String(pid) !== skipped,
        );
        return found ? { ...found, bundle_id: found.bundle, windows: windowsOf([found]) } : {};
      },
      windows: ({ bundle, owner, 'skip-pid': skipped }) => ({
        windows: windowsOf(
          apps.filter(
            (app) =>
              (!bundle || app.bundle === bundle) &&
              (!owner || app.name === owner) &&
              String(app.pid) !== skipped,
          ),
        ),
      }),
      tree: () => ({ elements: controls }),
      press: ({ window, index, expected }) => {
        const control = controls.find((candidate) => candidate.index === Number(index));
        if (expected && control?.title !== expected) return { ok: false, error: `It isn't ${expected}` };
        calls.push(`press ${window}`);
        return { ...control, pressed: 'Invoke', window_id: Number(window) };
      },
      capture: ({ window = '', out = '' }) => {
        const size = windowsOf(apps).find(({ id }) => id === Number(window));
        writeFileSync(out, pngOf(size?.width ?? 0, size?.height ?? 0, 255));
        return {};
      },
      integrity: () => ({}),
      probe: () => ({ uia: true, capture: 'ok' }),
    };

  const runProcess: RunProcess = async ({ args = [] }) => {
    const [verb = '', ...rest] = args;
    const options = Object.fromEntries(
      rest.flatMap((name, at) => (at % 2 === 0 ? [[name.replace('--', ''), rest[at + 1]]] : [])),
    );
    if (verb !== 'press') calls.push(verb === 'capture' ? `${verb} ${options.window}` : verb);
    const stdout = JSON.stringify({ ok: true, ...answers[verb]?.(options) });
    const result: ProcessResult = { stdout, stderr: '', exit_code: 0, timed_out: false, pid: 1 };
    return result;
  };

  /** Returns the presses and captures since the last call. */
  const done = () => calls.splice(0).filter((call) => /^(?:press|capture)/.test(call));
  return { runProcess, done, controls };
}

function windowsOf(apps: readonly ScriptedApp[]) {
  return apps.flatMap(({ name, pid, windows }) => windows.map((window) => ({ ...window, owner: name, pid })));
}
