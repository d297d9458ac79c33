import type { ArchicadAddonStatus } from '../../../shared/records/cad';
import type { LoadedAddon } from '../parts';

/** Dolva's add-on inside Archicad. */
export interface ArchicadAddon {
  /** The running Archicads whose add-on answers. */
  loaded(): Promise<readonly LoadedAddon[]>;
  status(userData: string, enabled: boolean): ArchicadAddonStatus;
  /** Throws when it fails. */
  enable(options: {
    readonly userData: string;
    readonly resolveConflicts: boolean;
  }): Promise<ArchicadAddonStatus>;
  /** Throws when it fails. */
  disable(options: { readonly userData: string }): Promise<ArchicadAddonStatus>;
  /** Brings it up to date; called at the app's start while it is switched on. */
  start(options: { readonly userData: string }): Promise<void>;
}
