import { resolve } from 'node:path';
import { textsOf } from '../../shared/read';
import type { SettingsStore } from '../settings';

/** Stores the source folders of each project on this machine. */
export interface ProjectRoots {
  set(projectId: string, paths: readonly string[]): void;
  get(projectId: string | null | undefined): readonly string[];
}

export function createProjectRoots(settings: SettingsStore): ProjectRoots {
  const keyOf = (projectId: string) => `roots.${projectId}`;
  return {
    set(projectId, paths) {
      const given = textsOf(paths).filter((path) => path !== '');
      settings.setSetting(keyOf(projectId), [...new Set(given.map((path) => resolve(path)))]);
    },
    // Checked, because the settings file may have been edited by hand.
    get: (projectId) => (projectId ? textsOf(settings.getSetting(keyOf(projectId))) : []),
  };
}
