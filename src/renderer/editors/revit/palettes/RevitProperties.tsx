import { useRevit } from '../editorContext';
import { RevitPlacementProperties } from './RevitPlacementProperties';
import { RevitPropertiesPalette } from './RevitPropertiesPalette';

/** Shows the properties of the elements being placed, or else those of the selection. */
export function RevitProperties() {
  const isPlacing = useRevit(({ placement }) => placement !== null && placement.tool !== 'move');
  return isPlacing ? <RevitPlacementProperties /> : <RevitPropertiesPalette />;
}
