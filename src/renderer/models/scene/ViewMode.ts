export type ViewMode = '3d' | 'plan' | 'side';
/** Side from which the model is seen. North is up in the plan. */
export type SideView = 'north' | 'south' | 'east' | 'west';
