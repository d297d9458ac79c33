import { toast } from 'sonner';

/**
 * Returns the paths of dropped files. Tells the user about files without a path, such as an attachment that was
 * dragged out of an email.
 */
export function droppedPaths({ files }: DataTransfer): readonly string[] {
  const dropped = [...files].map((file) => ({ path: dolva.fs.pathForFile(file), name: file.name }));
  reportOutOfReach(dropped.filter(({ path }) => path === '').map(({ name }) => name));
  return dropped.map(({ path }) => path).filter((path) => path !== '');
}

/** Tells the user that files with these names can't be used. Does nothing without names. */
export function reportOutOfReach(names: readonly string[]): void {
  if (names.length === 0) return;
  toast.message(
    names.length === 1
      ? `“${names[0]}” can’t be reached. Save it on this computer first.`
      : `${names.length} files can’t be reached. Save them on this computer first.`,
  );
}
