import { resolve } from 'node:path';
import { textsOf } from '../handlers/arguments';
import type { SettingsStore } from '../settings';

/** Where the sources of each project lie on this machine. */
export interface ProjectRoots {
  setProjectRoots(projectId: string, paths: readonly string[]): void;
  getProjectRoots(projectId: string | null | undefined): readonly string[];
}

export function createProjectRoots(settings: SettingsStore): ProjectRoots {
  const keyOf = (projectId: string) => `roots.${projectId}`;
  return {
    setProjectRoots(projectId, paths) {
      const given = textsOf(paths).filter((path) => path !== '');
      settings.setSetting(keyOf(projectId), [...new Set(given.map((path) => resolve(path)))]);
    },
    // The settings file may have been edited by hand.
    getProjectRoots: (projectId) => (projectId ? textsOf(settings.getSetting(keyOf(projectId))) : []),
  };
}
