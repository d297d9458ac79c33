import { resolve } from 'node:path';
import type { SettingsStore } from '../settings';

/** Where the sources of each project lie on this machine. */
export interface ProjectRoots {
  setProjectRoots(projectId: string, paths: readonly string[]): void;
  getProjectRoots(projectId: string | null | undefined): readonly string[];
}

export function createProjectRoots(settings: SettingsStore): ProjectRoots {
  const known = new Map<string, readonly string[]>();
  const keyOf = (projectId: string) => `roots.${projectId}`;

  return {
    setProjectRoots(projectId, paths) {
      const roots = [...new Set(textsOf(paths).map((path) => resolve(path)))];
      known.set(projectId, roots);
      settings.setSetting(keyOf(projectId), roots);
    },
    getProjectRoots(projectId) {
      if (!projectId) return [];
      let roots = known.get(projectId);
      if (!roots) {
        roots = textsOf(settings.getSetting(keyOf(projectId)));
        known.set(projectId, roots);
      }
      return roots;
    },
  };
}

/** Both pages and the settings file may hold anything. */
function textsOf(value: unknown): readonly string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string' && item !== '') : [];
}
