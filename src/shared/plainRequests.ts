/** What runs of the local agent name as their model while nobody has named a language model. */
export const LOCAL_MODEL = 'local-agent';

const KINDS: readonly (readonly [files: RegExp, request: (name: string) => string])[] = [
  [/\.(?:pln|rvt)$/i, (name) => `How many doors are in ${name}?`],
  [/\.(?:ifc|3dm|pdf|glb|obj)$/i, (name) => `Look at ${name}`],
  [/\.(?:txt|md|csv)$/i, (name) => `Read ${name}`],
];

/** What can be asked about these files, in words that the agent understands without a language model. */
export function plainRequests(paths: readonly string[]): readonly string[] {
  const about = KINDS.flatMap(([files, request]) => {
    const path = paths.find((one) => files.test(one));
    return path === undefined ? [] : [request(path.split(/[\\/]/).at(-1) ?? path)];
  });
  return [...about, paths.length > 0 ? 'List the folder' : 'Write “Hello” to notes.txt'];
}
