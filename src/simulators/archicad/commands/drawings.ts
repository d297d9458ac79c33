import { REFUSED, Refusal } from '../Archicad';
import { measured } from '../shape/dimensions';
import { drawingOf } from '../shape/drawing';
import { guidOf, NULL_GUID } from '../values';
import { type Commands, each, elementOf } from './command';

/** Commands that return how Archicad draws elements. */
export const drawingReads: Commands = {
  GetDrawingPrimitivesOfElements: (archicad, { elements }) => ({
    drawingPrimitivesOfElements: each(elements, (entry) => ({
      primitives: drawingOf(archicad.project, elementOf(archicad, entry)),
    })),
  }),
  GetDimensionData: (archicad, { elements }) => ({
    dimensionsData: each(elements, (entry) => {
      const element = elementOf(archicad, entry);
      if (element.type !== 'Dimension') throw new Refusal(REFUSED, 'The element isn’t a dimension');
      const { way, line, settings, points } = measured(archicad.project, element);
      return {
        direction: way,
        dimensionLinePosition: line,
        appearance: settings.appearance,
        settings,
        witnessPoints: points.map(({ witness, at, onLine, value }) => ({
          coordinate: at,
          dimensionPosition: onLine,
          dimensionValue: value,
          baseElementId: { guid: guidOf(witness.baseElementId) ?? NULL_GUID },
          line: witness.line === true,
          inIndex: witness.inIndex ?? 0,
          special: witness.special ?? 0,
          nodeType: witness.nodeType ?? 0,
          nodeStatus: witness.nodeStatus ?? 0,
          nodeId: witness.nodeId ?? 0,
        })),
      };
    }),
  }),
};
