/** What runs of the local agent name as their model while nobody has named a language model. */
export const LOCAL_MODEL = 'local-agent';

/** Earlier states that Revit and Archicad keep beside a model. Nobody asks about them. */
const BACKUP = /\.\d{4}\.rvt$|\sbackup\.pln$|[\\/]~[^\\/]*$/i;

const KINDS: readonly (readonly [files: RegExp, request: (name: string) => string])[] = [
  [/\.(?:pln|rvt)$/i, (name) => `How many doors are in ${name}?`],
  [/\.(?:ifc|3dm|pdf|glb)$/i, (name) => `Look at ${name}`],
  [/\.(?:txt|md|csv)$/i, (name) => `Read ${name}`],
];

/** What can be asked about these files, in words that the agent understands without a language model. */
export function plainRequests(paths: readonly string[]): readonly string[] {
  const names = paths
    .filter((path) => !BACKUP.test(path))
    .map((path) => path.split(/[\\/]/).at(-1) ?? path)
    .sort((a, b) => a.length - b.length);
  const about = KINDS.flatMap(([files, request]) => {
    const name = names.find((one) => files.test(one));
    return name === undefined ? [] : [request(name)];
  });
  return [...about, paths.length > 0 ? 'List the folder' : 'Write “Hello” to notes.txt'];
}
