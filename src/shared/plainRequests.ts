/** Model name in the runs of the local agent as long as no language model is configured. */
export const LOCAL_MODEL = 'local-agent';

/** Id of the local agent's slash command that runs a command on the user's computer. */
export const RUN_COMMAND = 'run';

/**
 * Returns the slash commands of a message that stay active for the rest of its chat. Otherwise, the computer would
 * run whatever the user says next.
 */
export function lastingCommands(commands: readonly string[]): readonly string[] {
  return commands.filter((id) => id !== RUN_COMMAND);
}

/** Backup files that Revit and Archicad keep next to a model. Suggestions leave them out. */
const BACKUP = /\.\d{4}\.rvt$|\sbackup\.pln$|[\\/]~[^\\/]*$/i;

const KINDS: readonly (readonly [files: RegExp, request: (name: string) => string])[] = [
  [/\.(?:pln|rvt|3dm)$/i, (name) => `Count the elements of ${name}`],
  [/\.(?:ifc|pdf|glb)$/i, (name) => `Look at ${name}`],
  [/\.(?:txt|md|csv)$/i, (name) => `Read ${name}`],
];

/** Returns example requests about these files. The agent follows them without a language model. */
export function plainRequests(paths: readonly string[]): readonly string[] {
  const names = paths
    .filter((path) => !BACKUP.test(path))
    .map((path) => path.split(/[\\/]/).at(-1) ?? path)
    .sort((a, b) => a.length - b.length);
  const about = KINDS.flatMap(([files, request]) => {
    const name = names.find((each) => files.test(each));
    return name === undefined ? [] : [request(name)];
  });
  return [...about, paths.length > 0 ? 'List the folder' : 'Write notes.txt: Hello'];
}
