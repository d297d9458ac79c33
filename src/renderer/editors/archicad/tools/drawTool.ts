import type { ArchicadToolSpec } from '../editorTypes';

type Given<Name extends string> = Omit<ArchicadToolSpec<Name>, 'ribbonId'> &
  Partial<Pick<ArchicadToolSpec, 'ribbonId'>>;

/** Lets the compiler know which settings a tool offers, so that it reads no others. Its command bears its name. */
export const drawTool = <Name extends string>(spec: Given<Name>): ArchicadToolSpec<Name> => ({
  ribbonId: `tool.${spec.tool}`,
  ...spec,
});
