export type ViewMode = '3d' | 'plan' | 'side';
/** From where a side view looks; north is up in the plan. */
export type SideView = 'north' | 'south' | 'east' | 'west';
