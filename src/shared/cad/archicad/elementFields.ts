type Structure = 'structureType' | 'buildingMaterialId' | 'compositeId' | 'profileId';
type CutFill = 'cutFillPen' | 'cutFillBackgroundPen';
type Opening =
  'width' | 'height' | 'sillHeight' | 'centerOffset' | 'reveal' | 'revealDepthOffset' | 'oSide' | 'reflected';
type Line = 'lineTypeId' | 'linePenIndex';

/** Names of the fields of placed elements for each element type, as Archicad's plug-in spells them. */
interface FieldNames {
  Wall:
    | Structure
    | CutFill
    | 'thickness'
    | 'height'
    | 'bottomOffset'
    | 'relativeTopStory'
    | 'topOffset'
    | 'offset'
    | 'flipped'
    | 'referenceLineLocation'
    | 'displayOption'
    | 'viewDepthLimitation'
    | 'contourLineTypeId'
    | 'contourPen'
    | 'belowViewLineTypeId'
    | 'aboveViewLineTypeId'
    | 'aboveViewLinePen'
    | 'referenceMaterial'
    | 'oppositeMaterial'
    | 'sideMaterial';
  Slab:
    | Structure
    | CutFill
    | 'thickness'
    | 'zCoordinate'
    | 'floorIndex'
    | 'referencePlaneLocation'
    | 'floorFill'
    | 'topMaterial'
    | 'sideMaterial'
    | 'bottomMaterial';
  Column: 'width' | 'depth' | 'height' | 'bottomOffset' | 'axisRotationAngle';
  Beam: 'width' | 'height' | 'level';
  Object: 'angle' | 'coordinates';
  Lamp: 'angle' | 'coordinates' | 'lightIsOn';
  Door: Opening;
  Window: Opening;
  Zone: 'name' | 'numberStr' | 'height' | 'bottomOffset' | 'floorThickness';
  Roof: 'thickness' | 'level' | 'angle';
  CurtainWall: 'height';
  Railing: 'height' | 'bottomOffset';
  Stair: 'totalHeight' | 'flightWidth';
  Mesh: 'level';
  Shell: 'thickness';
  Skylight: 'width' | 'height';

  Text: 'text' | 'runs' | 'style' | 'coordinate';
  Label: 'text' | 'runs' | 'style' | 'leaderLine';
  Dimension:
    | 'appearance'
    | 'markerType'
    | 'markerSize'
    | 'markerPen'
    | 'witnessForm'
    | 'witnessVal'
    | 'textPosition'
    | 'textFont'
    | 'textHeight'
    | 'textPen'
    | 'textFrame'
    | 'linePen'
    | 'referencePoint'
    | 'direction';
  LevelDimension: 'textHeight' | 'textPen' | 'markerSize' | 'angle' | 'pen' | 'needPlus';
  Hatch:
    | 'fillId'
    | 'fillPenIndex'
    | 'fillBackgroundPenIndex'
    | 'foregroundColor'
    | 'backgroundColor'
    | 'contourPenIndex';
  Line: Line;
  PolyLine: Line;
  Arc: Line | 'radius' | 'begAngle' | 'endAngle' | 'ratio';
  Circle: Line | 'radius' | 'ratio';
  Spline: Line | 'closed';
}

/** Changed fields for each element type. */
export type FieldsByType = {
  readonly [Type in keyof FieldNames]?: { readonly [Name in FieldNames[Type]]?: unknown };
};

export type ElementFieldName = FieldNames[keyof FieldNames];

/** Fields of an element whose type is known only at run time. */
export type ElementFields = { readonly [Name in ElementFieldName]?: unknown };
