import type { CommandFile } from '../../../shared/records/commands';

/** Those of a command's files that are still there: the agent is told of no others. */
export async function existingFiles(files: readonly CommandFile[]): Promise<readonly CommandFile[]> {
  const there = await Promise.all(
    files.map(({ local_path }) =>
      dolva.fs.stat(local_path).then(
        ({ kind }) => kind === 'file',
        () => false,
      ),
    ),
  );
  return files.filter((_, place) => there[place]);
}
