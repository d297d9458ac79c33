import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { UiSettingsStore } from '../settings/UiSettingsStore';
import { UserCommandsStore } from './UserCommandsStore';

/** The paths of files attached to any command at which no file is any more, looked up while `open`. */
export function useMissingFiles(open: boolean): ReadonlySet<string> {
  const notes = useStore(UiSettingsStore, (state) => state.commandNotes);
  const commands = useStore(UserCommandsStore, (state) => state.commands);
  const [missing, setMissing] = useState<ReadonlySet<string>>(new Set());

  const files = [...Object.values(notes), ...commands].flatMap((owner) => owner.files);
  // A text, so that the files are looked up only when their paths have changed.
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

/** A file that can't be looked up counts as there. */
async function isGone(path: string): Promise<boolean> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat !== null && stat.kind !== 'file';
}
