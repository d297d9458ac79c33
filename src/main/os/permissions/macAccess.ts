import type { RunProcess } from '../process';

/** Queries which permissions this app has on macOS. */
export interface MacAccess {
  accessibilityTrusted(prompt: boolean): Promise<boolean>;
  /** Returns "granted", "denied" or "restricted", or "unknown" if the query fails. */
  screenAccess(prompt: boolean): Promise<string>;
}

const SCRIPT_MS = 10_000;

const trustScript = (prompt: boolean) => `
ObjC.import('ApplicationServices');
ObjC.bindFunction('AXIsProcessTrustedWithOptions', ['bool', ['id']]);
$.AXIsProcessTrustedWithOptions($({ AXTrustedCheckOptionPrompt: ${prompt} }));`;

const screenScript = (prompt: boolean) => `
ObjC.import('Foundation');
ObjC.import('CoreGraphics');
const name = '${prompt ? 'CGRequestScreenCaptureAccess' : 'CGPreflightScreenCaptureAccess'}';
ObjC.bindFunction(name, ['bool', []]);
const isManagedAway = () => {
  const rules = $.NSUserDefaults.alloc.initWithSuiteName('com.apple.applicationaccess');
  return rules.objectIsForcedForKey('allowScreenShot') && !rules.boolForKey('allowScreenShot');
};
$[name]() ? 'granted' : isManagedAway() ? 'restricted' : 'denied';`;

/**
 * Queries permissions in new child processes. macOS treats them as part of this app and gives them the
 * current state, while a running process may get an outdated one.
 */
export function createMacAccess(runProcess: RunProcess): MacAccess {
  const ask = async (script: string): Promise<string | null> => {
    const { stdout, exit_code } = await runProcess({
      file: 'osascript',
      args: ['-l', 'JavaScript', '-'],
      stdin: script,
      timeoutMs: SCRIPT_MS,
    });
    return exit_code === 0 ? stdout.trim() : null;
  };
  return {
    accessibilityTrusted: async (prompt) => (await ask(trustScript(prompt))) === 'true',
    screenAccess: async (prompt) => (await ask(screenScript(prompt))) ?? 'unknown',
  };
}
