import type { RunProcess } from '../process';

/** What macOS lets this app do with others. */
export interface MacAccess {
  accessibilityTrusted(prompt: boolean): Promise<boolean>;
  /** "granted", "denied" or "restricted"; "unknown" when the system can't be asked. */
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
 * Asks from new child processes. macOS counts them as part of this app, and tells them at once what the user
 * has allowed, while a running process may go on with the old answer.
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
