/** What new elements are made from, under the names that Revit's bridge has for it. */
type CreatedField =
  | ('point' | 'line' | 'from' | 'to' | 'points' | 'closed' | 'runs')
  | ('level' | 'base_level' | 'top_level' | 'elevation' | 'offset' | 'base_offset' | 'top_offset')
  | ('type' | 'structural' | 'system_type' | 'line_style' | 'name' | 'number' | 'parameters')
  | ('width' | 'height' | 'diameter' | 'sill_height' | 'slope_deg' | 'rotation_deg')
  | ('justification' | 'location_line' | 'facing' | 'hand' | 'flip')
  | ('host_id' | 'connectors' | 'plan_view' | 'ceiling_plan')
  | ('view' | 'element' | 'references' | 'untagged' | 'face' | 'leader' | 'orientation')
  | ('text' | 'align' | 'width_mm' | 'source' | 'key');

/** Of data that aren't all alike, `keyof` knows only what they have in common. A sketch's are a plain record. */
type FieldOf<Data> = Data extends unknown ? (string extends keyof Data ? never : keyof Data) : never;

/** Whatever else it has doesn't compile: a misspelt field would only be missed in Revit. */
export type CreatedData<Data> = Data & { readonly [Other in Exclude<FieldOf<Data>, CreatedField>]: never };
