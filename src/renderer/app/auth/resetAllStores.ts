/**
 * What a sign-out ends and empties, in this order: the agents stop before anything that they work with goes,
 * and tabs are saved before the folder and the projects.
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

/** Each store of the signed-in user says here how it is emptied; the sign-in knows none of them. */
export function onSignOut(place: ResetPlace, reset: () => void): void {
  resets.set(place, reset);
}

export function resetAllStores(): void {
  for (const place of ORDER) {
    try {
      resets.get(place)?.();
    } catch (error) {
      // The next user must not find the rest of the former one's data.
      console.error(`Could not reset ${place}`, error);
    }
  }
}
