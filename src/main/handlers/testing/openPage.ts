import { type ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import type { ServingParts } from '../handler';
import { createReceiver } from '../receiver';

/** The page of a live window, whose requests and sends go to these parts of the core. */
export function openPage(parts: Partial<ServingParts>, shell = new ScriptedShell()): ScriptedPage {
  const window = shell.windows.createMain();
  // The others are not asked for anything.
  shell.receive(createReceiver({ mainWindows: () => [window] }, parts as ServingParts));
  return window.page;
}

/**
 * Stands in for a part of which a test wants to know how it was called. Calls that have no answer here
 * answer undefined.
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
