const NAMES: Readonly<Record<string, string | undefined>> = {
  Apple_Terminal: 'Terminal',
  vscode: 'Visual Studio Code',
  WarpTerminal: 'Warp',
};

/**
 * Returns the name under which macOS lists the app in its privacy settings. This is the program that started
 * the app, such as Terminal.
 */
export function macProgram({ TERM_PROGRAM }: NodeJS.ProcessEnv = process.env): string {
  return TERM_PROGRAM ? (NAMES[TERM_PROGRAM] ?? TERM_PROGRAM.replace(/\.app$/, '')) : 'Dolva';
}

/** Returns instructions for the case that macOS denies access to a folder such as Documents. */
export const macFolderAdvice = (program = macProgram()): string =>
  `macOS keeps this folder closed. Allow ${program} under System Settings → Privacy & Security → Files and Folders, then start it again.`;
