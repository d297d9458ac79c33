/**
 * Location lines of a wall, with Revit's numbers. `side` is -1 if the wall lies to the right of the line, 1
 * if it lies to the left, and 0 if it is centred.
 */
export const revitWallLocationLines = [
  { id: 0, wire: 'wall_center', name: 'Wall Centerline', side: 0 },
  { id: 1, wire: 'core_center', name: 'Core Centerline', side: 0 },
  { id: 2, wire: 'finish_exterior', name: 'Finish Face: Exterior', side: -1 },
  { id: 3, wire: 'finish_interior', name: 'Finish Face: Interior', side: 1 },
  { id: 4, wire: 'core_exterior', name: 'Core Face: Exterior', side: -1 },
  { id: 5, wire: 'core_interior', name: 'Core Face: Interior', side: 1 },
] as const;
