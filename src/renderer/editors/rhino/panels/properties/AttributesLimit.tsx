import { RhinoPanelHint } from '../../sidebar/kit/frame';
import { MAX_DETAILS } from './useRhinoSelection';

/** Shown instead of attributes while too many objects are selected. */
export const AttributesLimit = () => (
  <RhinoPanelHint>
    Colours, linetypes, materials and other attributes can be changed for up to {MAX_DETAILS} objects at once.
    Select fewer objects.
  </RhinoPanelHint>
);
