import { useMemo } from 'react';
import { useStore } from 'zustand';
import type { CommandCatalog } from '../../../shared/protocol/rest';
import { AppInfoStore } from '../info/AppInfoStore';
import { mergeCommandCatalog } from './commandCatalog';
import { UserCommandsStore } from './UserCommandsStore';

/** Returns the built-in commands together with the user's own, or null if there are none. */
export function useCommandCatalog(): CommandCatalog | null {
  const catalog = useStore(AppInfoStore, (state) => state.commands);
  const commands = useStore(UserCommandsStore, (state) => state.commands);
  return useMemo(() => mergeCommandCatalog(catalog, commands), [catalog, commands]);
}
