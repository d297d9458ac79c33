import type { RhinoObject } from '../../../../../shared/cad/rhino/document';

const SURFACES = new Set(['Brep', 'Surface', 'Extrusion', 'Mesh', 'SubD']);

/** Whether it has faces, and so isocurves and a material. */
export const isSurfaceLike = ({ type }: Pick<RhinoObject, 'type'>): boolean => SURFACES.has(type);
