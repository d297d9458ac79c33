/** What new elements are made from, under the names that Archicad's plugin has for it. */
type CreatedField =
  | (
      | 'begCoordinate'
      | 'endCoordinate'
      | 'coordinates'
      | 'position'
      | 'anchorPosition'
      | 'point'
      | 'basePoint'
      | 'origin'
    )
  | (
      | 'baseLinePoints'
      | 'polygonCoordinates'
      | 'polygonArcs'
      | 'arcs'
      | 'arcAngle'
      | 'geometry'
      | 'stampPosition'
      | 'markerPosition'
      | 'pivotLine'
      | 'levels'
      | 'extrusionVector'
      | 'shapeDirection'
      | 'profile'
    )
  | (
      | 'ownerElementId'
      | 'parentElementId'
      | 'floorIndex'
      | 'floorInd'
      | 'level'
      | 'zCoordinate'
      | 'bottomOffset'
    )
  | (
      | 'width'
      | 'depth'
      | 'height'
      | 'thickness'
      | 'size'
      | 'offset'
      | 'angle'
      | 'axisRotationAngle'
      | 'totalHeight'
      | 'flightWidth'
      | 'eavesOverhang'
      | 'radius'
    )
  | (
      | 'circleBased'
      | 'isWidthAndHeightLinked'
      | 'flipped'
      | 'reflected'
      | 'referenceLineLocation'
      | 'referencePlaneLocation'
      | 'displayOption'
      | 'viewDepthLimitation'
    )
  | ('structureType' | 'buildingMaterialId' | 'compositeId' | 'profileId' | 'libraryPartName')
  | (
      | 'layerIndex'
      | 'favoriteName'
      | 'linePenIndex'
      | 'lineTypeId'
      | 'lineTypeIndex'
      | 'contourPen'
      | 'contourPenIndex'
      | 'fillId'
      | 'fillPenIndex'
      | 'fillBackgroundPenIndex'
      | 'foregroundColor'
      | 'backgroundColor'
      | 'showArea'
    )
  | ('name' | 'numberStr' | 'referenceId' | 'isHorizontalMarker' | 'categoryAttributeId')
  /** What only an element that is there already takes. */
  | 'post';

/** Whatever else it has doesn't compile: Archicad would pass over it without a word. */
export type CreatedItem<Item> = Item & { readonly [Other in Exclude<keyof Item, CreatedField>]: never };
