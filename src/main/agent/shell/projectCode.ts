/*
 * A project may come from a stranger, and some harmless commands run code that lies in it. These settings
 * prevent the two simplest ways.
 */

/** `git status` runs the program that `core.fsmonitor` names, and the project's own settings may name any. */
export function withoutGitMonitor(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  // The user's own settings of this kind must stay.
  const count = Math.max(0, Math.trunc(Number(env.GIT_CONFIG_COUNT))) || 0;
  return {
    ...env,
    GIT_CONFIG_COUNT: String(count + 1),
    [`GIT_CONFIG_KEY_${count}`]: 'core.fsmonitor',
    [`GIT_CONFIG_VALUE_${count}`]: 'false',
  };
}

/** A call of Python: its options, and the first word after them. */
const PYTHON =
  /(?<![\w.-])py(?:thon)?[\d.]*(?:\.exe)?["']?(?!\S)(?:[^\S\n]+-(?:[WX][^\S\n]+\S+|(?!\w*[cm]\b)\w+))*[^\S\n]*(\S*)/gi;

/**
 * Returns the variable that keeps `import csv` from running a file `csv.py` of the working folder. Returns none
 * if the command runs a script, which must still find the modules beside it.
 */
export function pythonVariables(command: string): Readonly<Record<string, string>> {
  const calls = [...command.matchAll(PYTHON)];
  // The code is an argument, or comes from the standard input.
  const isInline = calls.every(([, word = '']) => /^(?:-\w*c|-|[<|;&)].*|)$/.test(word));
  return calls.length > 0 && isInline ? { PYTHONSAFEPATH: '1' } : {};
}
