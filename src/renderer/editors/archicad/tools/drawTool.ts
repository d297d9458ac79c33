import type { ArchicadToolSpec } from '../editorTypes';

type Given<Name extends string> = Omit<ArchicadToolSpec<Name>, 'ribbonId'> &
  Partial<Pick<ArchicadToolSpec, 'ribbonId'>>;

/**
 * Infers the names of a tool's settings, so that reading other settings doesn't compile. The id of its
 * command defaults to the tool's name.
 */
export const drawTool = <Name extends string>(spec: Given<Name>): ArchicadToolSpec<Name> => ({
  ribbonId: `tool.${spec.tool}`,
  ...spec,
});
