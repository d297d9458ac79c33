import type { PlanConnector, PlanElement } from '../../../../../shared/cad/plan';
import type { RevitCategoryName, RevitPlaceableType, RevitToolSpec } from '../../editorTypes';
import type { PlacementValueName } from '../placement/defaults';

/** Kinds of runs, and how to recognize them. */

export type RunTool = 'duct' | 'pipe' | 'cableTray' | 'conduit';
export type RunValueName = PlacementValueName<RunTool>;

type Domain = 'hvac' | 'piping' | 'electrical' | 'other';

export interface RunKind {
  /** Name of the kind in requests to the Revit bridge. */
  readonly kind: NonNullable<RevitToolSpec['mep']>;
  readonly category: RevitCategoryName;
  readonly domain: Domain;
  /** Names of the categories in a plan that belong to this kind. */
  readonly pieces: readonly string[];
  isRound(type: RevitPlaceableType | null): boolean;
  /** Placement values for the size of the section, with their defaults. */
  readonly width: SizeValue | null;
  readonly height: SizeValue | null;
  readonly diameter: SizeValue | null;
  /**
   * Where the system type is stored, how to look it up, and which one is the default. Null for runs without
   * systems.
   */
  readonly system: { readonly key: RunValueName; readonly lookup: string; readonly preferred: RegExp } | null;
  readonly slopes: boolean;
  readonly elevation: number;
}

interface SizeValue {
  readonly key: RunValueName;
  readonly defaultValue: number;
}

const pieces = (name: string) => [`${name}s`, `${name} Fittings`];

export const revitMepTable: Readonly<Record<RunKind['kind'], RunKind>> = {
  Duct: {
    kind: 'Duct',
    category: 'OST_DuctCurves',
    domain: 'hvac',
    pieces: [...pieces('Duct'), 'Flex Ducts'],
    isRound: (type) => type?.shape === 'round',
    width: { key: 'RBS_CURVE_WIDTH_PARAM', defaultValue: 0.4 },
    height: { key: 'RBS_CURVE_HEIGHT_PARAM', defaultValue: 0.3 },
    diameter: { key: 'RBS_CURVE_DIAMETER_PARAM', defaultValue: 0.3 },
    system: { key: 'RBS_DUCT_SYSTEM_TYPE_PARAM', lookup: 'duct', preferred: /supply/i },
    slopes: false,
    elevation: 2.75,
  },
  Pipe: {
    kind: 'Pipe',
    category: 'OST_PipeCurves',
    domain: 'piping',
    pieces: [...pieces('Pipe'), 'Flex Pipes'],
    isRound: () => true,
    width: null,
    height: null,
    diameter: { key: 'RBS_PIPE_DIAMETER_PARAM', defaultValue: 0.05 },
    system: { key: 'RBS_PIPING_SYSTEM_TYPE_PARAM', lookup: 'pipe', preferred: /cold|domestic/i },
    slopes: true,
    elevation: 2.75,
  },
  CableTray: {
    kind: 'CableTray',
    category: 'OST_CableTray',
    domain: 'electrical',
    pieces: pieces('Cable Tray'),
    isRound: () => false,
    width: { key: 'RBS_CABLETRAY_WIDTH_PARAM', defaultValue: 0.3 },
    height: { key: 'RBS_CABLETRAY_HEIGHT_PARAM', defaultValue: 0.1 },
    diameter: null,
    system: null,
    slopes: false,
    elevation: 3,
  },
  Conduit: {
    kind: 'Conduit',
    category: 'OST_Conduit',
    domain: 'electrical',
    pieces: pieces('Conduit'),
    isRound: () => true,
    width: null,
    height: null,
    diameter: { key: 'RBS_CONDUIT_DIAMETER_PARAM', defaultValue: 0.025 },
    system: null,
    slopes: false,
    elevation: 3,
  },
};

const DOMAINS: readonly (readonly [RegExp, Domain])[] = [
  [/hvac|duct|air/i, 'hvac'],
  [/pip|plumb/i, 'piping'],
  [/elec|cable|conduit/i, 'electrical'],
];

/** Plans and connectors use different names for the same domain. */
const mepDomainOf = (text = ''): Domain => DOMAINS.find(([wording]) => wording.test(text))?.[1] ?? 'other';

/**
 * Returns undefined if the element is not part of a run. The built-in name identifies categories in all
 * languages of Revit.
 */
export function mepRunKindOf(
  { category = '', mep }: Pick<PlanElement, 'category' | 'mep'>,
  builtin: string | null,
): RunKind | undefined {
  const named = Object.values(revitMepTable).find(
    (kind) => kind.pieces.includes(category) || builtin?.startsWith(kind.category),
  );
  if (named || !mep) return named;
  return { hvac: revitMepTable.Duct, piping: revitMepTable.Pipe }[String(mepDomainOf(mep.domain))];
}

/**
 * Whether a run can be joined to a connector. Cable trays and conduits share a domain but can't be joined to
 * each other.
 */
export function connectorFitsRun(
  kind: RunKind,
  connector: PlanConnector | undefined,
  ofElement: RunKind | undefined,
): boolean {
  if (!connector || connector.connected || mepDomainOf(connector.domain) !== kind.domain) return false;
  return kind.domain !== 'electrical' || ofElement === undefined || ofElement === kind;
}
