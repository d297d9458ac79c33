import type { ProcessResult, RunProcess } from './process';

/** A program with the arguments that come before those of the script. */
interface Program {
  readonly file: string;
  readonly args: readonly string[];
}

export interface Python {
  /** Returns the command that runs a script with the user's Python 3, or null if Windows has none. */
  pythonCommand(args: readonly string[]): Promise<Program | null>;
}

const PROBE_MS = 10_000;
/** Prints the version and path of Python in ASCII, whatever characters the path contains. */
const WHO = 'import json, sys; print(json.dumps([sys.version_info[0], sys.executable]))';
const CANDIDATES: readonly Program[] = [
  { file: 'python', args: [] },
  { file: 'py', args: ['-3'] },
];
/** Shells that support the syntax of the commands below. */
const POSIX_SHELL = /(?:^|\/)(?:ba|z|k|da)?sh$/;
const RUN_PYTHON = `exec "\${DOLVA_PYTHON:-python3}" "$@"`;
/**
 * Every Mac has /usr/bin/python3, but without Apple's developer tools it only opens a dialog that offers to
 * install them. `xcode-select` reports whether they are installed, without a dialog.
 */
const RUN_PYTHON_ON_MAC = [
  `if [ "$(command -v "\${DOLVA_PYTHON:-python3}")" = /usr/bin/python3 ] && ! xcode-select -p >/dev/null 2>&1`,
  `then echo 'No developer tools were found.' >&2; exit 127`,
  `fi; ${RUN_PYTHON}`,
].join('; ');

export function createPython(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  runProcess: RunProcess,
): Python {
  let found: string | null = null;

  /**
   * Returns the full path of Python. If it was started by its name, Windows would first look in the working
   * folder, where a project may contain a program of that name.
   */
  const findPython = async (): Promise<string | null> => {
    if (env.DOLVA_PYTHON) return env.DOLVA_PYTHON;
    for (const { file, args } of CANDIDATES) {
      if (found) break;
      const { stdout } = await runProcess({ file, args: [...args, '-c', WHO], timeoutMs: PROBE_MS });
      const [, path] = /^\[3, (".+")\]/.exec(stdout) ?? [];
      if (path) found = JSON.parse(path);
    }
    return found;
  };

  return {
    async pythonCommand(args) {
      if (platform === 'win32') {
        const file = await findPython();
        return file === null ? null : { file, args };
      }
      // A login shell gets PATH and `DOLVA_PYTHON` from the user's profile.
      const shell = platform === 'darwin' ? '/bin/zsh' : (env.SHELL ?? '');
      const file = POSIX_SHELL.test(shell) ? shell : '/bin/bash';
      const command = platform === 'darwin' ? RUN_PYTHON_ON_MAC : RUN_PYTHON;
      return { file, args: ['-lc', command, 'dolva-native-test', ...args] };
    },
  };
}

/** Whether a command failed because Python isn't installed. */
export function pythonMissing({ exit_code, stderr }: Pick<ProcessResult, 'exit_code' | 'stderr'>): boolean {
  const complaint =
    /command not found|is not recognized as an internal or external command|Python was not found|No developer tools/i;
  return exit_code === 127 || exit_code === 9009 || complaint.test(stderr);
}
