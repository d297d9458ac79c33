import { ProjectsStore } from '../projects/ProjectsStore';

/** Answers whether the folder for which the work began is still the open one. */
export type StillCurrent = () => boolean;

export interface StarterFiles {
  readonly filled: readonly string[];
  readonly failed: readonly string[];
}

/**
 * What opening and closing a folder asks of the parts that keep tabs, sessions and templates. Each part
 * replaces its own entries with `fillFolderHooks`; the ones here do without it.
 */
export interface FolderHooks {
  restoreEditorTabs(path: string, stillCurrent: StillCurrent): Promise<void>;
  restoreChatTabs(path: string, projectId: string, stillCurrent: StillCurrent): Promise<void>;
  resetEditorTabs(): void;
  /** From here on, changes of the tabs are saved for this folder. */
  bindSession(path: string, projectId: string): void;
  /** Saves what is waiting, then stops. */
  unbindSession(): void;
  /** The folder left the recents, and its saved tabs go with it. */
  forgetSession(path: string): void;
  fillStarterFiles(dir: string, fileNames: readonly string[], templateId: string): Promise<StarterFiles>;
}

export const folderHooks: FolderHooks = {
  restoreEditorTabs: async () => {},
  restoreChatTabs: async (_path, projectId) => ProjectsStore.getState().ensureChatTabs(projectId),
  resetEditorTabs: () => {},
  bindSession: () => {},
  unbindSession: () => {},
  forgetSession: () => {},
  fillStarterFiles: async (_dir, fileNames) => ({ filled: [], failed: fileNames }),
};

export function fillFolderHooks(hooks: Partial<FolderHooks>): void {
  Object.assign(folderHooks, hooks);
}
