import type { PlanConnector, PlanElement } from '../../../../../shared/cad/plan';
import type { RevitPlaceableType, RevitToolSpec } from '../../editorTypes';
import type { PlacementValueName } from '../placement/defaults';

/** What can run through a building, and how Revit tells one from another. */

export type RunTool = 'duct' | 'pipe' | 'cableTray' | 'conduit';
export type RunValueName = PlacementValueName<RunTool>;

type Domain = 'hvac' | 'piping' | 'electrical' | 'other';

export interface RunKind {
  /** As Revit's bridge is asked for it. */
  readonly kind: NonNullable<RevitToolSpec['mep']>;
  readonly category: string;
  readonly domain: Domain;
  /** The categories of its pieces, by their names in a plan. */
  readonly pieces: readonly string[];
  isRound(type: RevitPlaceableType | null): boolean;
  /** The placement values that hold its section, and what these are without anything typed. */
  readonly width: SizeValue | null;
  readonly height: SizeValue | null;
  readonly diameter: SizeValue | null;
  /** Where it belongs to a system: the value that holds its type, what to look up, and what suits best. */
  readonly system: { readonly key: RunValueName; readonly lookup: string; readonly usual: RegExp } | null;
  readonly slopes: boolean;
  readonly elevation: number;
}

interface SizeValue {
  readonly key: RunValueName;
  readonly usual: number;
}

const pieces = (name: string) => [`${name}s`, `${name} Fittings`];

export const revitMepTable: Readonly<Record<RunKind['kind'], RunKind>> = {
  Duct: {
    kind: 'Duct',
    category: 'OST_DuctCurves',
    domain: 'hvac',
    pieces: [...pieces('Duct'), 'Flex Ducts'],
    isRound: (type) => type?.shape === 'round',
    width: { key: 'RBS_CURVE_WIDTH_PARAM', usual: 0.4 },
    height: { key: 'RBS_CURVE_HEIGHT_PARAM', usual: 0.3 },
    diameter: { key: 'RBS_CURVE_DIAMETER_PARAM', usual: 0.3 },
    system: { key: 'RBS_DUCT_SYSTEM_TYPE_PARAM', lookup: 'duct', usual: /supply/i },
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
    diameter: { key: 'RBS_PIPE_DIAMETER_PARAM', usual: 0.05 },
    system: { key: 'RBS_PIPING_SYSTEM_TYPE_PARAM', lookup: 'pipe', usual: /cold|domestic/i },
    slopes: true,
    elevation: 2.75,
  },
  CableTray: {
    kind: 'CableTray',
    category: 'OST_CableTray',
    domain: 'electrical',
    pieces: pieces('Cable Tray'),
    isRound: () => false,
    width: { key: 'RBS_CABLETRAY_WIDTH_PARAM', usual: 0.3 },
    height: { key: 'RBS_CABLETRAY_HEIGHT_PARAM', usual: 0.1 },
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
    diameter: { key: 'RBS_CONDUIT_DIAMETER_PARAM', usual: 0.025 },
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

/** Plans and connectors name the same one differently. */
const mepDomainOf = (text = ''): Domain => DOMAINS.find(([wording]) => wording.test(text))?.[1] ?? 'other';

/** Undefined for what is no part of a run. The built-in name tells also where others are in another language. */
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

/** Cable trays and conduits have connectors of one domain, and yet don't join. */
export function connectorFitsRun(
  kind: RunKind,
  connector: PlanConnector | undefined,
  ofElement: RunKind | undefined,
): boolean {
  if (!connector || connector.connected || mepDomainOf(connector.domain) !== kind.domain) return false;
  return kind.domain !== 'electrical' || ofElement === undefined || ofElement === kind;
}
