import { createStore } from 'zustand/vanilla';
import type { CommandCatalog, ModelCatalog } from '../../../shared/protocol/rest';
import type { AppDisplay, AppInfo } from '../../../shared/records/app';
import type { PermissionStatus, ToolWords } from '../../../shared/records/tools';
import { backendApi } from '../backend/api';
import { sharedLoad } from '../backend/sharedLoad';

/** Information about the app and its catalogues. Each record is null until it is loaded. */
export interface AppInfoState {
  readonly info: AppInfo | null;
  readonly display: AppDisplay | null;
  readonly permissions: PermissionStatus | null;
  readonly models: ModelCatalog | null;
  readonly commands: CommandCatalog | null;
  /** Texts that describe the tools which run on this computer, keyed by the name of the tool. */
  readonly tools: ReadonlyMap<string, ToolWords>;

  init(): Promise<void>;
  loadModels(): Promise<void>;
  loadCommands(): Promise<void>;
  /** Updates the permissions. Returns null and keeps the old ones if they can't be determined. */
  refreshPermissions(): Promise<PermissionStatus | null>;
}

export const AppInfoStore = createStore<AppInfoState>()((set) => ({
  info: null,
  display: null,
  permissions: null,
  models: null,
  commands: null,
  tools: new Map(),

  async init() {
    await Promise.all([
      dolva.app.info().then((info) => set({ info })),
      dolva.app.display().then((display) => set({ display })),
      dolva.tools.words().then((words) => set({ tools: new Map(Object.entries(words)) })),
    ]);
  },

  loadModels: sharedLoad(backendApi.models.list, (models) => set({ models })).load,
  loadCommands: sharedLoad(backendApi.commands.list, (commands) => set({ commands })).load,

  async refreshPermissions() {
    const permissions = await dolva.permissions.check().catch(() => null);
    if (permissions) set({ permissions });
    return permissions;
  },
}));
