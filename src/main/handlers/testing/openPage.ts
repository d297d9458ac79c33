import { type ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { createReceiver } from '../../receiver';
import type { ServingParts } from '../handler';

/** Opens a window and returns its page, whose requests and messages go to the given parts of the core. */
export function openPage(parts: Partial<ServingParts>, shell = new ScriptedShell()): ScriptedPage {
  const window = shell.windows.createMain();
  // Tests send nothing to the missing parts.
  shell.receive(createReceiver({ mainWindows: () => [window] }, parts as ServingParts));
  return window.page;
}

/**
 * Replaces a part of the core and records how it is called. Calls without a prepared answer return undefined.
 */
export function recordedCalls<Part extends object>(
  answers: { readonly [Name in keyof Part]?: unknown } = {},
) {
  const calls: (readonly [name: string, ...args: unknown[]])[] = [];
  const known = new Map<PropertyKey, unknown>(Object.entries(answers));
  const part = new Proxy({} as Part, {
    get:
      (_target, name) =>
      (...args: unknown[]) => {
        calls.push([String(name), ...args]);
        const answer = known.get(name);
        return typeof answer === 'function' ? answer(...args) : answer;
      },
  });
  return { part, calls };
}
