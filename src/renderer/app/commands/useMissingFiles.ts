import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { UiSettingsStore } from '../settings/UiSettingsStore';
import { UserCommandsStore } from './UserCommandsStore';

/**
 * Returns the paths of files that are attached to commands but no longer exist. They are only checked while
 * `open`.
 */
export function useMissingFiles(open: boolean): ReadonlySet<string> {
  const notes = useStore(UiSettingsStore, (state) => state.commandNotes);
  const commands = useStore(UserCommandsStore, (state) => state.commands);
  const [missing, setMissing] = useState<ReadonlySet<string>>(new Set());

  const files = [...Object.values(notes), ...commands].flatMap((owner) => owner.files);
  // Serialized, so that the effect below only runs again when the paths have changed.
  const paths = JSON.stringify([...new Set(files.map((file) => file.local_path))].sort());

  useEffect(() => {
    if (!open) return;
    let current = true;
    const lookUps = (JSON.parse(paths) as string[]).map(async (path) => ((await isGone(path)) ? [path] : []));
    void Promise.all(lookUps).then((gone) => current && setMissing(new Set(gone.flat())));
    return () => {
      current = false;
    };
  }, [open, paths]);
  return missing;
}

/** Whether a file was deleted. If this can't be determined, the file counts as existing. */
async function isGone(path: string): Promise<boolean> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat !== null && stat.kind !== 'file';
}
