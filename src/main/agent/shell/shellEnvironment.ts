import { dirname } from 'node:path';
import { powerShellRun } from '../../../shell/powerShell';
import type { WindowHelper } from '../../os/accessibility/windowHelper';
import { environmentForUsers } from '../../os/environmentForUsers';
import { withoutGitMonitor } from './projectCode';

/** Properties of the system that determine how a command is started. */
export interface ShellFacts {
  readonly platform: NodeJS.Platform;
  /** Environment that the core itself was started with. */
  readonly env: NodeJS.ProcessEnv;
  readonly helper: Pick<WindowHelper, 'helperEnvironment' | 'captureWindowScript'>;
}

export interface ShellInvocation {
  readonly file: string;
  readonly args: readonly string[];
  readonly stdin?: string;
}

/**
 * @param userPath PATH of the user's own terminal, if it differs from that of a login shell
 * @param programs folder of programs that replace those of the system
 */
export function shellInvocation(
  command: string,
  { platform, env, helper }: ShellFacts,
  userPath: string | null = null,
  programs: string | null = null,
): ShellInvocation {
  if (platform === 'win32') return powerShellRun(command, env);
  // A login shell resets PATH, so folders are added inside the script.
  const findsFirst = (folder: string) => `export PATH=${quoted(folder)}:"$PATH"`;
  if (platform !== 'darwin') {
    const file = env.SHELL || '/bin/bash';
    const knowsExport = /\/(?:ba|da|fi|k|z)?sh$/.test(file);
    const script = programs !== null && knowsExport ? `${findsFirst(programs)}\n${command}` : command;
    return { file, args: ['-lc', withoutModelKey(script, file, env)] };
  }
  const capture = helper.captureWindowScript();
  const script = [
    ...(userPath === null ? [] : [`export PATH=${quoted(userPath)}`]),
    ...(capture ? [findsFirst(dirname(capture))] : []),
    ...(programs === null ? [] : [findsFirst(programs)]),
    command,
  ].join('\n');
  return { file: '/bin/zsh', args: ['-lc', withoutModelKey(script, '/bin/zsh', env)] };
}

/**
 * Removes the API key of the language model before the script runs. The core's environment doesn't contain
 * it, but the shell's start files may set it again.
 */
function withoutModelKey(script: string, shell: string, { DOLVA_MODEL_KEY }: NodeJS.ProcessEnv): string {
  const unsets = DOLVA_MODEL_KEY === '' && /\/(?:ba|da|k|z)?sh$/.test(shell);
  return unsets ? `unset DOLVA_MODEL_KEY\n${script}` : script;
}

function quoted(text: string): string {
  return `'${text.replaceAll("'", "'\\''")}'`;
}

export function shellEnvironment(
  extra: Readonly<Record<string, unknown>>,
  { platform, env, helper }: ShellFacts,
): NodeJS.ProcessEnv {
  const own = helper.helperEnvironment();
  const result: NodeJS.ProcessEnv = {
    ...environmentForUsers(env),
    // Without this, Python on Windows prints in the legacy code page of the system.
    ...(platform === 'win32' && { PYTHONUTF8: '1' }),
    // Programs started from Finder have no LANG. Without it, commands such as pbcopy garble umlauts.
    ...(platform === 'darwin' && { LANG: env.LANG || 'en_US.UTF-8' }),
    ...extra,
    TERM: 'dumb',
    CI: env.CI || '1',
  };
  for (const name of ['DOLVA_AX', 'DOLVA_CAPTURE_WINDOW']) {
    if (own[name] !== undefined) result[name] = own[name];
  }
  const [helperFolder] = own.PATH?.split(':') ?? [];
  const path = result.PATH ?? '';
  if (helperFolder && !path.split(':').includes(helperFolder)) {
    result.PATH = path === '' ? helperFolder : `${helperFolder}:${path}`;
  }
  return withoutGitMonitor(result);
}
