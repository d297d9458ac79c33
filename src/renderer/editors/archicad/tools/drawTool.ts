import type { ArchicadToolSpec } from '../editorTypes';

/** Lets the compiler know which settings a tool offers, so that it reads no others. */
export const drawTool = <Name extends string>(spec: ArchicadToolSpec<Name>): ArchicadToolSpec => spec;
