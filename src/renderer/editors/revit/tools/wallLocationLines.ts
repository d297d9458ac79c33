/** The line of a wall that is drawn, by Revit's numbers; its body lies on that side of it, or on both. */
export const revitWallLocationLines = [
  { id: 0, wire: 'wall_center', name: 'Wall Centerline', side: 0 },
  { id: 1, wire: 'core_center', name: 'Core Centerline', side: 0 },
  { id: 2, wire: 'finish_exterior', name: 'Finish Face: Exterior', side: -1 },
  { id: 3, wire: 'finish_interior', name: 'Finish Face: Interior', side: 1 },
  { id: 4, wire: 'core_exterior', name: 'Core Face: Exterior', side: -1 },
  { id: 5, wire: 'core_interior', name: 'Core Face: Interior', side: 1 },
] as const;
