import { useRevit } from '../editorContext';
import { RevitPlacementProperties } from './RevitPlacementProperties';
import { RevitPropertiesPalette } from './RevitPropertiesPalette';

/** What the running tool places, else what is selected. */
export function RevitProperties() {
  const isPlacing = useRevit(({ placement }) => placement !== null && placement.tool !== 'move');
  return isPlacing ? <RevitPlacementProperties /> : <RevitPropertiesPalette />;
}
