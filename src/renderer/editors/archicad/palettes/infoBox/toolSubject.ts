import { toast } from 'sonner';
import { archicadPluginSupports } from '../../../../../shared/cad/archicad/plugin';
import type { PlanDocument } from '../../../../../shared/cad/plan';
import type { ArchicadToolSpec, DrawSettings, FieldOption, ToolSetting } from '../../editorTypes';
import { STRUCTURE_PREFIX, STRUCTURE_TYPES, storyOptions } from '../../fields/choices';
import { fieldUnit, refusalOfNumber } from '../../fields/selectionFields';
import { infoUnits } from '../../fields/units';
import { REFERENCE_LINE_OPTIONS } from '../../geometry/openings';
import { toolValue } from '../../tools/settings/toolSettings';
import { bySettingKey, type SettingValue, type ShownSetting, type ToolSubject } from './settings';

type Fields = Readonly<Record<string, unknown>>;

const ARCHICAD_DEFAULT = 'Archicad default';
/** Tools whose defaults Archicad does not return. */
const SILENT_TOOLS: readonly string[] = [
  'text',
  'label',
  'dimension',
  'levelDimension',
  'radialDimension',
  'angleDimension',
];

export interface ToolInHand {
  readonly tool: ArchicadToolSpec;
  readonly plan: PlanDocument;
  /** Index of the story that the user draws on, if any. */
  readonly story: number | null;
  readonly settings: DrawSettings;
  /** Archicad's default settings for the tool, or null if unknown. */
  readonly defaults: Fields | null;
  readonly addonVersion: string | undefined;
  change(settings: DrawSettings): void;
}

/**
 * Returns the settings of a tool. An empty setting uses Archicad's default, which is shown as a placeholder.
 */
export function toolSubject(hand: ToolInHand): ToolSubject {
  const rows = hand.tool.draws?.settings ?? [];
  const shown = rows
    .filter(({ kind }) => kind !== 'structure')
    .map((row) => ({ ...shownSetting(row, hand), ...(!row.info && { onlyInRows: true }) }));
  const structure = rows.find(({ kind }) => kind === 'structure');
  const settings = [
    ...shown,
    ...(structure ? structureSettings(structure, hand) : []),
    ...(hand.story === null ? [] : [homeStory(hand.plan, hand.story)]),
  ];
  return { kind: 'tool', tool: hand.tool.tool, plan: hand.plan, settings: bySettingKey(settings) };
}

const homeStory = (plan: PlanDocument, story: number): ShownSetting => ({
  key: 'floorIndex',
  label: 'Home Story',
  kind: 'select',
  placeholder: '—',
  onlyInRows: true,
  value: story,
  options: storyOptions(plan),
  blocked: 'Home Story follows the view',
  commit: () => false,
});

export function shownSetting(row: ToolSetting, hand: ToolInHand): ShownSetting {
  const { key, label, kind } = row;
  const { plan, settings, defaults } = hand;
  const options = optionsOf(row, hand);
  const inherited = defaults && row.fromDefaults?.(defaults);
  const known = textOf(row, inherited, options);
  // A choice that Archicad doesn't have can't have a default there, so the first option applies.
  const isOwn = kind === 'select' && !row.fromDefaults;
  const first = isOwn ? options.find(({ disabled }) => !disabled)?.value : undefined;
  const value = settings.values[key] ?? first;
  return {
    key,
    label,
    kind,
    options,
    inherited,
    value:
      typeof value === 'number' || typeof value === 'boolean' || typeof value === 'string' ? value : null,
    placeholder: known ?? row.unset?.(plan) ?? (SILENT_TOOLS.includes(hand.tool.tool) ? 'Default' : '—'),
    blocked: row.blocked?.(plan) ?? (kind === 'library' ? libraryBlock(hand) : null),
    ...(kind === 'library' && { partsOf: hand.tool.draws?.kind ?? 'Object' }),
    ...(!isOwn && {
      emptyLabel: known === undefined ? ARCHICAD_DEFAULT : `${known} (${ARCHICAD_DEFAULT})`,
    }),
    hint:
      known === undefined
        ? `${label}: empty takes Archicad’s own`
        : `${label}: empty takes Archicad’s own, ${known}`,
    commit(next) {
      const refusal = typeof next === 'number' ? refusalOfNumber(row, next) : null;
      if (refusal !== null) {
        toast.message(refusal, { id: 'typed' });
        return false;
      }
      // The values of choices are strings, but a layer is stored by its index.
      hand.change(withValue(settings, key, kind === 'layer' && next !== null ? Number(next) : next));
      return true;
    },
  };
}

function libraryBlock({ tool: { tool }, addonVersion }: ToolInHand): string | null {
  const isOpening = tool === 'door' || tool === 'window';
  return !isOpening || archicadPluginSupports(addonVersion, 'openingDefaultsRestored')
    ? null
    : `This Archicad plugin cannot set a ${tool}'s library part without changing Archicad's own defaults: update it in Settings → Plugins, or pick a Favorite.`;
}

/** Sets a value. Null or an empty text removes it, so that Archicad's default applies. */
export function withValue({ method, values }: DrawSettings, key: string, value: SettingValue): DrawSettings {
  const { [key]: _, ...others } = values;
  return { method, values: value === null || value === '' ? others : { ...others, [key]: value } };
}

function optionsOf({ kind, options }: ToolSetting, { plan, story }: ToolInHand): readonly FieldOption[] {
  if (kind === 'layer') return plan.layers.map(({ index, name }) => ({ value: String(index), label: name }));
  if (kind === 'refLine') return REFERENCE_LINE_OPTIONS;
  return options?.(plan, story) ?? [];
}

/** Returns a value as the text that its field would show. */
function textOf({ kind }: ToolSetting, value: unknown, options: ShownSetting['options']): string | undefined {
  if (value === undefined || value === null || value === '') return undefined;
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  const listed = options.find((option) => option.value === String(value));
  if (listed) return listed.label;
  if (typeof value !== 'number') return String(value);
  return kind === 'length' || kind === 'angle' || kind === 'number' || kind === 'pen'
    ? infoUnits[fieldUnit({ kind })].toText(value)
    : String(value);
}

/**
 * Splits the structure into two settings, as for selected elements: first the type of structure, then the
 * structure itself.
 */
function structureSettings(row: ToolSetting, hand: ToolInHand): readonly ShownSetting[] {
  const combined = shownSetting(row, hand);
  const current = toolValue(row, hand.settings.values, hand.defaults);
  const prefix = typeof current === 'string' ? current.split(':')[0] : undefined;
  const ofKind = (kindPrefix: string | undefined) =>
    combined.options.filter(({ value }) => value.startsWith(`${kindPrefix}:`));
  const types = STRUCTURE_TYPES.filter(({ value }) => ofKind(STRUCTURE_PREFIX[value]).length > 0);
  const { emptyLabel: _, hint: _hint, ...type } = combined;
  return [
    {
      ...type,
      key: 'structureType',
      kind: 'select',
      options: types,
      placeholder: '—',
      value: types.find(({ value }) => STRUCTURE_PREFIX[value] === prefix)?.value ?? null,
      commit(chosen) {
        const chosenType = types.find(({ value }) => value === chosen)?.value;
        return combined.commit((chosenType && ofKind(STRUCTURE_PREFIX[chosenType])[0]?.value) ?? null);
      },
    },
    { ...combined, key: 'structureId', options: prefix === undefined ? combined.options : ofKind(prefix) },
  ];
}
