/** Fields of new elements, with the names that Archicad's plugin uses. */
export type CreatedField =
  | ('begCoordinate' | 'endCoordinate' | 'coordinates' | 'position' | 'anchorPosition')
  | ('point' | 'basePoint' | 'origin' | 'geometry' | 'stampPosition' | 'markerPosition')
  | ('baseLinePoints' | 'polygonCoordinates' | 'polygonArcs' | 'arcs' | 'arcAngle' | 'pivotLine')
  | ('extrusionVector' | 'shapeDirection' | 'profile' | 'levels')
  | ('ownerElementId' | 'parentElementId' | 'floorIndex' | 'floorInd' | 'level')
  | ('zCoordinate' | 'bottomOffset' | 'offset' | 'angle' | 'axisRotationAngle')
  | ('width' | 'depth' | 'height' | 'thickness' | 'size' | 'radius')
  | ('totalHeight' | 'flightWidth' | 'eavesOverhang')
  | ('circleBased' | 'isWidthAndHeightLinked' | 'flipped' | 'reflected')
  | ('referenceLineLocation' | 'referencePlaneLocation')
  | ('displayOption' | 'viewDepthLimitation' | 'showArea')
  | ('structureType' | 'buildingMaterialId' | 'compositeId' | 'profileId' | 'libraryPartName')
  | ('layerIndex' | 'favoriteName' | 'linePenIndex' | 'lineTypeId' | 'lineTypeIndex')
  | ('contourPen' | 'contourPenIndex' | 'fillId' | 'fillPenIndex' | 'fillBackgroundPenIndex')
  | ('foregroundColor' | 'backgroundColor')
  | ('text' | 'style' | 'labelClass' | 'leaderLine' | 'coordinate' | 'midCoordinate')
  | ('begAngle' | 'endAngle' | 'closed' | 'parameters')
  | ('ownerWallId' | 'centerOffset' | 'sillHeight' | 'oSide' | 'refSide')
  | ('elementId' | 'pointOnArc' | 'arcPoint' | 'firstLine' | 'secondLine')
  | ('points' | 'direction' | 'linePos' | 'settings')
  | ('linePen' | 'pen' | 'textPen' | 'textHeight' | 'markerSize')
  | ('dimForm' | 'needPlus' | 'prefix' | 'showOrigin' | 'smallArc')
  | ('name' | 'numberStr' | 'referenceId' | 'isHorizontalMarker' | 'categoryAttributeId')
  /** Settings that the plugin can only apply after it has created the element. */
  | 'post';

/** Distributes over a union, because `keyof` only returns the fields that all members have in common. */
type FieldOf<Item> = Item extends unknown ? keyof Item : never;

/** Items with other fields don't compile, because Archicad would ignore those fields silently. */
export type CreatedItem<Item> = Item & { readonly [Other in Exclude<FieldOf<Item>, CreatedField>]: never };
