import { expandHome } from '../../shell/expandHome';
import type { Core } from '../core';
import type { ArchicadServices } from '../services/archicad';

const ARCHICAD_FILE = /\.(pln|pla|tpl|bpn)$/i;

/** Opens a file in the program that it is for. Answers the empty text, or why it could not be opened. */
export async function openPath(
  {
    home,
    services,
    shell,
  }: Pick<Core, 'home' | 'shell'> & {
    readonly services: Pick<ArchicadServices, 'showInArchicad'>;
  },
  path: string,
): Promise<string> {
  const file = expandHome(path, home);
  // Archicad's own file type opens whichever version is newest, not one that can read the project.
  if (ARCHICAD_FILE.test(file)) return (await services.showInArchicad(file)) ?? '';
  return shell.system.openPath(file);
}
