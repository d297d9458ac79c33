import type { Core } from '../core';
import type { HandlerGroup } from './handler';

/** The sign-in client keeps its session under such keys, as texts, apart from the settings. */
function isSessionKey(key: unknown): boolean {
  if (typeof key !== 'string') throw new Error('A settings key must be a text.');
  return key.startsWith('session:');
}

export function storeHandlers({ settings }: Core) {
  return {
    STORE_GET: (_caller, key) =>
      isSessionKey(key) ? settings.getStorageValue(key) : settings.getSetting(key),
    STORE_SET: (_caller, key, value) =>
      isSessionKey(key) ? settings.setStorageValue(key, String(value)) : settings.setSetting(key, value),
    STORE_DELETE: (_caller, key) =>
      isSessionKey(key) ? settings.deleteStorageValue(key) : settings.deleteSetting(key),
  } satisfies HandlerGroup;
}
