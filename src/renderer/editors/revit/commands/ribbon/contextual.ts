import { MousePointer2, PanelLeft, SlidersHorizontal } from 'lucide-react';
import type { RevitToolSpec, RibbonTab } from '../../editorTypes';
import { DOCK } from '../actions';
import { ribbonGroup as group, largeRibbonItem, placeRibbonItem as place, ribbonItem } from './items';
import { sketchGroups } from './toolGroups';

const SELECT = group(
  'Select',
  place('place.modify', 'Modify', MousePointer2, { large: true, shortcut: 'MD' }),
);
const PROPERTIES = group(
  'Properties',
  largeRibbonItem('mod.properties', 'Properties', PanelLeft, DOCK),
  ribbonItem('place.typeProperties', 'Type Properties', SlidersHorizontal),
);

/** Returns the ribbon tab of the running tool. */
export function revitContextualTabs(
  { tool, label, sketch, settings }: RevitToolSpec,
  isSketching: boolean,
): RibbonTab {
  const tab = { id: 'place', contextual: true };
  if (isSketching && sketch) {
    return {
      ...tab,
      label: `Modify | Create ${sketch.label}`,
      groups: [PROPERTIES, ...sketchGroups(sketch.open), ...(settings?.sketchGroups ?? [])],
    };
  }
  return {
    ...tab,
    label: tool === 'stair' ? 'Modify | Create Stair' : `Modify | Place ${label}`,
    groups: [SELECT, PROPERTIES, ...(settings?.groups ?? [])],
  };
}
