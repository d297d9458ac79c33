import type { RunTool } from '../tools/mep/runKinds';
import {
  choices,
  type OptionContext,
  type OptionTable,
  RULE,
  type ToolOption,
  text,
  valueOptions,
} from './toolOption';

const ELEVATION_TITLE = 'Above the level; a new elevation mid-run makes a riser at the last point';

function justification(context: OptionContext<RunTool>): readonly ToolOption[] {
  const { isOn, numberOf, pick } = valueOptions(context);
  // Hidden unless it is used, because most runs don't need it.
  if (!isOn('justOpen') && numberOf('justH', 1) === 1 && numberOf('justV', 1) === 1) return [];
  return [
    RULE,
    pick(
      'Justification:',
      'justH',
      1,
      choices('Left', 'Center', 'Right'),
      'Horizontal justification: which side of the run lies on the drawn line',
    ),
    pick(
      '',
      'justV',
      1,
      choices('Top', 'Middle', 'Bottom'),
      'Vertical justification: the drawn elevation is the top, middle or bottom of the run',
    ),
  ];
}

function ductOrPipe(context: OptionContext<'duct' | 'pipe'>, isPipe: boolean): readonly ToolOption[] {
  const { mm, pick, numberOf, textOf } = valueOptions(context);
  const { placement, lists, set } = context;
  const isRound = isPipe || placement?.type?.shape === 'round';
  const mode = textOf('slopeMode');
  const slope: ToolOption = {
    kind: 'plain',
    label: `Slope ${mode} (%):`,
    title: 'Slope value in percent (rise per run)',
    value: numberOf('slopePct', 1),
    onCommit: (percent: number) => set('slopePct', Math.max(0, percent)),
  };
  const systems = lists.systems?.length ? lists.systems : [{ id: -1, name: noSystems(lists) }];
  return [
    ...(isRound
      ? [mm('Diameter:', isPipe ? 'RBS_PIPE_DIAMETER_PARAM' : 'RBS_CURVE_DIAMETER_PARAM', 0.1)]
      : [mm('Width:', 'RBS_CURVE_WIDTH_PARAM', 0.4), mm('Height:', 'RBS_CURVE_HEIGHT_PARAM', 0.3)]),
    mm('Middle Elevation:', 'RBS_OFFSET_PARAM', 2.75, ELEVATION_TITLE),
    RULE,
    pick('System Type:', isPipe ? 'RBS_PIPING_SYSTEM_TYPE_PARAM' : 'RBS_DUCT_SYSTEM_TYPE_PARAM', -1, systems),
    ...(isPipe && (mode === 'up' || mode === 'down') ? [slope] : []),
    ...justification(context),
    { kind: 'button', label: 'Apply', title: 'Apply the values typed', onPress: takeTyped },
  ];
}

function noSystems({ systems }: OptionContext['lists']): string {
  if (systems === undefined) return 'Reading from Revit…';
  return systems ? 'None in this document' : 'Revit did not list them';
}

/** Removes the focus from the active field, which commits its text. */
function takeTyped(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

const carrier = (
  context: OptionContext<'cableTray' | 'conduit'>,
  sizes: readonly ToolOption[],
): readonly ToolOption[] => [
  ...sizes,
  valueOptions(context).mm('Middle Elevation:', 'RBS_OFFSET_PARAM', 3, ELEVATION_TITLE),
  ...justification(context),
];

/** Options of the tools for ducts, pipes, cable trays and conduits, keyed by tool. */
export const RUN_OPTIONS = {
  duct: (context) => ductOrPipe(context, false),
  pipe: (context) => ductOrPipe(context, true),
  cableTray(context) {
    const { mm } = valueOptions(context);
    return carrier(context, [
      mm('Width:', 'RBS_CABLETRAY_WIDTH_PARAM', 0.3),
      mm('Height:', 'RBS_CABLETRAY_HEIGHT_PARAM', 0.1),
    ]);
  },
  conduit: (context) =>
    carrier(context, [valueOptions(context).mm('Diameter:', 'RBS_CONDUIT_DIAMETER_PARAM', 0.025)]),
  fitting: () => [text('Pick 2 to 4 open ends · Enter connects them')],
} satisfies OptionTable;
