import { dirname } from 'node:path';
import { powerShellRun } from '../../../shell/powerShell';
import type { WindowHelper } from '../../os/accessibility/windowHelper';
import { environmentForUsers } from '../../os/environmentForUsers';

/** What decides how a command is started. */
export interface ShellFacts {
  readonly platform: NodeJS.Platform;
  /** What the core itself was started with. */
  readonly env: NodeJS.ProcessEnv;
  readonly helper: Pick<WindowHelper, 'helperEnvironment' | 'captureWindowScript'>;
}

export interface ShellInvocation {
  readonly file: string;
  readonly args: readonly string[];
  readonly stdin?: string;
}

/** `userPath` is the search path of the user's own terminal, where it differs from that of a login shell. */
export function shellInvocation(
  command: string,
  { platform, env, helper }: ShellFacts,
  userPath: string | null = null,
): ShellInvocation {
  if (platform === 'win32') return powerShellRun(command, env);
  if (platform !== 'darwin') {
    const file = env.SHELL || '/bin/bash';
    return { file, args: ['-lc', withoutModelKey(command, file, env)] };
  }
  const capture = helper.captureWindowScript();
  // A login shell sets the search path anew, so the helpers' folder has to be put back inside it.
  const script = [
    ...(userPath === null ? [] : [`export PATH=${quoted(userPath)}`]),
    ...(capture ? [`export PATH=${quoted(dirname(capture))}:"$PATH"`] : []),
    command,
  ].join('\n');
  return { file: '/bin/zsh', args: ['-lc', withoutModelKey(script, '/bin/zsh', env)] };
}

/** The core has no such key in its environment, but the user's start files may put it there again. */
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
    // On Windows, Python otherwise prints in the old character set of the system.
    ...(platform === 'win32' && { PYTHONUTF8: '1' }),
    // Finder starts programs without a language; what commands copy would lose its umlauts.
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
  return result;
}
