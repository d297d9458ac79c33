import type { UpdateState } from '../../shared/records/app';

export interface UpdateServices {
  checkForUpdates(): Promise<UpdateState>;
  /** Does nothing unless an update has been downloaded. */
  installUpdate(): Promise<void>;
}

export function standInUpdates(): UpdateServices {
  return {
    checkForUpdates: async () => ({ phase: 'idle', version: null, percent: null, message: null }),
    installUpdate: async () => {},
  };
}
