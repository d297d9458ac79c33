/**
 * Order in which a sign-out resets the stores. Agents stop before the data they work with is cleared, and
 * tabs are saved before the folder and the projects are closed.
 */
const ORDER = [
  'dialogs',
  'chats',
  'workbenchSession',
  'explorerRoot',
  'renderJobs',
  'folder',
  'editorTabs',
  'explorer',
  'projects',
  'projectMembers',
  'modelIndexes',
  'feedback',
] as const;

export type ResetPlace = (typeof ORDER)[number];

const resets = new Map<ResetPlace, () => void>();

/**
 * Registers how a store with data of the user is reset. This way, the sign-in doesn't depend on the stores.
 */
export function onSignOut(place: ResetPlace, reset: () => void): void {
  resets.set(place, reset);
}

export function resetAllStores(): void {
  for (const place of ORDER) {
    try {
      resets.get(place)?.();
    } catch (error) {
      // The other stores are still reset, so that the next user doesn't see data of the previous one.
      console.error(`Could not reset ${place}`, error);
    }
  }
}
