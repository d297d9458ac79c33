import type { RhinoObject } from '../../../../../shared/cad/rhino/document';

const SURFACES = new Set(['Brep', 'Surface', 'Extrusion', 'Mesh', 'SubD']);

/** Whether an object has faces, and therefore isocurves and a material. */
export const isSurfaceLike = ({ type }: Pick<RhinoObject, 'type'>): boolean => SURFACES.has(type);
