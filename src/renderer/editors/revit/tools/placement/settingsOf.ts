import { TOOL_GROUPS } from '../../commands/ribbon/toolGroups';
import type { RevitToolSettings } from '../../editorTypes';
import { ANNOTATION_OPTIONS } from '../../options/annotationOptions';
import { BUILDING_OPTIONS } from '../../options/buildingOptions';
import { RUN_OPTIONS } from '../../options/runOptions';
import { PLACEMENT_VALUES } from './defaults';
import { PLACEMENT_ROWS } from './rows';

type Kind = keyof typeof PLACEMENT_ROWS;
type Part<Name extends keyof RevitToolSettings> = Readonly<Partial<Record<Kind, RevitToolSettings[Name]>>>;

const VALUES: Part<'values'> = PLACEMENT_VALUES;
const OPTIONS: Part<'options'> = { ...BUILDING_OPTIONS, ...RUN_OPTIONS, ...ANNOTATION_OPTIONS };
const GROUPS: Part<'groups'> = TOOL_GROUPS;

/** Returns the settings for a kind of element, with additions from its tool. */
export const settingsOf = (kind: Kind, more: RevitToolSettings = {}): RevitToolSettings => ({
  values: VALUES[kind],
  rows: PLACEMENT_ROWS[kind],
  options: OPTIONS[kind],
  groups: GROUPS[kind],
  ...more,
});
