/** What the core brings up at its start and takes down at its quit, by the folders that own it. */
export interface StartAndQuitServices {
  /** Null when there was nothing to bring up to date. */
  migrateAddonInstall(options: { readonly userData: string }): Promise<ShapelyCheck | null>;
  relistAddonManagerEntries(options: { readonly userData: string }): Promise<void>;
  shapelyStatus(): Promise<{ readonly version: string | null; readonly error: string | null }>;
  upgradeRevitPluginAtSignIn(options: { readonly userData: string }): Promise<void>;
  upgradeRhinoPlugin(): Promise<void>;
  installBrowserGuards(): void;

  stopAllArchicadWatches(): Promise<void>;
  stopAllRevitLiveLinks(): Promise<void>;
  stopAllRhinoLiveLinks(): Promise<void>;
  closeProjectIndexes(): Promise<void>;
  stopIndexStore(): Promise<void>;
}

interface ShapelyCheck {
  readonly shapely?: { readonly version: string | null; readonly error: string | null };
}

/** For the parts that this build has not yet: there is nothing to bring up and nothing to take down. */
export function standInStartAndQuit(): StartAndQuitServices {
  const nothing = () => {};
  const nothingYet = async () => {};
  return {
    migrateAddonInstall: async () => null,
    relistAddonManagerEntries: nothingYet,
    shapelyStatus: async () => ({ version: null, error: 'The Archicad link is not available yet.' }),
    upgradeRevitPluginAtSignIn: nothingYet,
    upgradeRhinoPlugin: nothingYet,
    installBrowserGuards: nothing,
    stopAllArchicadWatches: nothingYet,
    stopAllRevitLiveLinks: nothingYet,
    stopAllRhinoLiveLinks: nothingYet,
    closeProjectIndexes: nothingYet,
    stopIndexStore: nothingYet,
  };
}
