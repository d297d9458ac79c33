/** Names of the fields that Revit's bridge accepts for new elements. */
type CreatedField =
  | ('point' | 'line' | 'from' | 'to' | 'points' | 'closed' | 'runs')
  | ('level' | 'base_level' | 'top_level' | 'elevation' | 'offset' | 'base_offset' | 'top_offset')
  | ('type' | 'structural' | 'system_type' | 'line_style' | 'name' | 'number' | 'parameters')
  | ('width' | 'height' | 'diameter' | 'sill_height' | 'slope_deg' | 'rotation_deg')
  | ('justification' | 'location_line' | 'facing' | 'hand' | 'flip')
  | ('host_id' | 'connectors' | 'plan_view' | 'ceiling_plan')
  | ('view' | 'element' | 'references' | 'untagged' | 'face' | 'leader' | 'orientation')
  | ('text' | 'align' | 'width_mm' | 'source' | 'key');

/**
 * Distributes over unions, because `keyof` returns only the fields that all members share. Plain records, as
 * used for sketches, have no known fields.
 */
type FieldOf<Data> = Data extends unknown ? (string extends keyof Data ? never : keyof Data) : never;

/**
 * Turns unknown fields into compile errors. A misspelt field would otherwise go unnoticed until Revit ignores
 * it.
 */
export type CreatedData<Data> = Data & { readonly [Other in Exclude<FieldOf<Data>, CreatedField>]: never };
