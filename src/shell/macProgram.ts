const NAMES: Readonly<Record<string, string | undefined>> = {
  Apple_Terminal: 'Terminal',
  vscode: 'Visual Studio Code',
  WarpTerminal: 'Warp',
};

/**
 * Returns the program that macOS lists in its privacy settings in place of the app: the one that started it, such as
 * Terminal.
 */
export function macProgram({ TERM_PROGRAM }: NodeJS.ProcessEnv = process.env): string {
  return TERM_PROGRAM ? (NAMES[TERM_PROGRAM] ?? TERM_PROGRAM.replace(/\.app$/, '')) : 'Dolva';
}

/** Returns what to do when macOS refuses to open a folder, such as Documents. */
export const macFolderAdvice = (program = macProgram()): string =>
  `macOS keeps this folder closed. Allow ${program} under System Settings → Privacy & Security → Files and Folders, then start it again.`;
