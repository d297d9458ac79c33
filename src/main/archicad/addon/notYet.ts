import type { ArchicadInstances } from '../parts';
import type { ArchicadAddon } from './addon';

const refuse = () => Promise.reject(new Error('The Archicad plugin is not available yet.'));

/** Says of everything that it can't be had. */
export function createArchicadAddon({
  archicadAddonsLoaded,
}: Pick<ArchicadInstances, 'archicadAddonsLoaded'>): ArchicadAddon {
  return {
    loaded: archicadAddonsLoaded,
    status: (_userData, enabled) => ({
      enabled,
      installed: false,
      version: '',
      libraryPath: '',
      copies: [],
      skillsUpdated: false,
      conflicts: [],
      loaded: [],
      error: null,
    }),
    enable: refuse,
    disable: refuse,
    start: async () => {},
  };
}
