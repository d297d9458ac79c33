import { resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { textsOf } from '../../shared/read';
import { foldCase } from '../files/paths';
import type { SettingsStore } from '../settings';

/**
 * Stores the source folders of each project on this machine. Every member of a shared project can add sources
 * to it at the service, with the id of any machine. So only the folders that were opened for the project on this
 * machine count.
 */
export interface ProjectRoots {
  /** Adds a folder that the user has opened for a project. */
  choose(projectId: string, path: string): void;
  /** Replaces the folders of a project, and returns those that count. */
  set(projectId: string, paths: readonly string[]): readonly string[];
  get(projectId: string | null | undefined): readonly string[];
}

export function createProjectRoots(settings: SettingsStore, platform = process.platform): ProjectRoots {
  const keyOf = (projectId: string) => `roots.${projectId}`;
  const chosenKeyOf = (projectId: string) => `chosenRoots.${projectId}`;
  /** Lists that could not be saved, for example because the disk is full. */
  const unsaved = new Map<string, readonly string[]>();
  // Checked, because the settings file may have been edited by hand.
  const read = (key: string) => unsaved.get(key) ?? textsOf(settings.getSetting(key));
  const write = (key: string, paths: readonly string[]) => {
    if (isDeepStrictEqual(read(key), paths)) return;
    try {
      settings.setSetting(key, paths);
      unsaved.delete(key);
    } catch (error) {
      unsaved.set(key, paths);
      console.error('[projects] the folders of a project could not be saved:', error);
    }
  };
  const fold = (path: string) => foldCase(resolve(path), platform);
  return {
    choose(projectId, path) {
      const key = chosenKeyOf(projectId);
      write(key, [...new Set([...read(key), resolve(path)])]);
    },
    set(projectId, paths) {
      const chosen = new Set(read(chosenKeyOf(projectId)).map(fold));
      const counted = textsOf(paths).filter((path) => path !== '' && chosen.has(fold(path)));
      write(keyOf(projectId), [...new Set(counted.map((path) => resolve(path)))]);
      return counted;
    },
    get: (projectId) => (projectId ? read(keyOf(projectId)) : []),
  };
}
