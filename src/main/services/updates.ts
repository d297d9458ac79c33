import type { UpdateState } from '../../shared/records/app';

export interface UpdateServices {
  /** Begins to look for updates the first time; later calls do nothing. */
  setupUpdater(): void;
  checkForUpdates(): Promise<UpdateState>;
  /** Does nothing unless an update has been downloaded. */
  installUpdate(): Promise<void>;
}
