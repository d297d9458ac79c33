import { sketchOptions } from './buildingOptions';
import {
  check,
  choices,
  type OptionContext,
  type Options,
  type OptionTable,
  offCheck,
  RULE,
  type ToolOption,
  text,
  valueOptions,
} from './toolOption';

/** Line styles that exist in every project. */
const STANDARD_LINE_STYLES: readonly string[] = [
  'Thin Lines',
  'Medium Lines',
  'Wide Lines',
  'Lines',
  'Hidden Lines',
  '<Overhead>',
  '<Centerline>',
  '<Demolished>',
];

/**
 * Matches "thin" in the languages of Revit. A lookup returns only the name and id of each style, without its
 * line weight.
 */
const THIN = /thin\b|dünn|\bfin[ae]s?\b|delgad|sottil|cienk|tenk|vékony|тонк|细|細|가는/i;

/**
 * Returns the standard thin lines of the project. The shortest matching name is used, because others may be
 * called "Thin Lines - Red".
 */
const preferredLineStyle = (names: readonly string[]): string =>
  names.find((name) => /^<?thin lines>?$/i.test(name)) ??
  names.filter((name) => THIN.test(name)).toSorted((a, b) => a.length - b.length)[0] ??
  names[0] ??
  'Thin Lines';

/** Returns the chosen line style, or the preferred one if the document doesn't have it. */
export const lineStyleAmong = (names: readonly string[], chosen: string): string =>
  names.length === 0 || names.includes(chosen) ? chosen : preferredLineStyle(names);

const ORIENTATIONS = [
  { id: 'horizontal', name: 'Horizontal' },
  { id: 'vertical', name: 'Vertical' },
];

/**
 * Returns a note about the view and its sheet, because annotations are printed wherever their view is placed.
 */
function viewNote({ view: { name, scale, sheet } }: OptionContext): readonly ToolOption[] {
  const note = `View: ${name ?? 'this view'} · 1 : ${scale}`;
  if (!sheet) return [RULE, text(note)];
  const { number } = sheet;
  return [
    RULE,
    text(`${note} · on sheet ${number}`, `This view is on sheet ${number}: annotation in it prints there`),
  ];
}

function lineStyle(context: OptionContext<'detailLine' | 'region'>, title: string): ToolOption {
  const { lineStyles } = context.lists;
  const names = lineStyles ?? STANDARD_LINE_STYLES;
  return valueOptions(context).pickText(
    'Line Style:',
    'lineStyle',
    preferredLineStyle(names),
    names.map((name) => ({ id: name, name })),
    lineStyles ? title : "Revit's line styles every project has",
  );
}

const tag: Options<'tag' | 'roomTag' | 'tagAll'> = (context) => {
  const { pickText, isOn } = valueOptions(context);
  return [
    pickText('', 'orientation', 'horizontal', ORIENTATIONS, 'Tag orientation'),
    check('Leader', isOn('leader'), () => context.set('leader', !isOn('leader'))),
    {
      kind: 'button',
      label: 'Tags…',
      title: "Loaded Tags And Symbols (coming soon): Revit uses each category's loaded tag type",
    },
    ...viewNote(context),
  ];
};

const cloud: Options<'cloud'> = (context) => {
  const { set, lists } = context;
  const revisions = lists.revisions ?? [];
  const latest = lists.revisions ? 'The latest revision' : 'Reading from Revit…';
  return [
    {
      kind: 'choice',
      label: 'Revision:',
      value: valueOptions(context).numberOf('revision', -1),
      choices: [{ id: -1, name: latest }, ...revisions],
      onChoice(chosen) {
        const revision = revisions.find(({ id }) => String(id) === chosen);
        set('revision', revision?.id ?? null);
        set('revisionName', revision?.name ?? '');
      },
    },
    ...sketchOptions(context),
    ...viewNote(context),
  ];
};

const keynote: Options<'keynote'> = (context) => {
  const { pickText, textOf, isOnUnlessOff } = valueOptions(context);
  const { set } = context;
  const sources = [
    { id: 'element', name: 'Element' },
    { id: 'user', name: 'User' },
  ];
  const key: ToolOption = {
    kind: 'line',
    label: 'Key:',
    value: textOf('key'),
    onCommit: (value) => set('key', value),
    title: "The key value of a User Keynote (from the project's keynote file)",
  };
  return [
    pickText(
      'Keynote:',
      'source',
      'element',
      sources,
      "Element Keynote: the element's own keynote; User Keynote: the key typed here",
    ),
    ...(textOf('source') === 'user' ? [key] : []),
    pickText('', 'orientation', 'horizontal', ORIENTATIONS, 'Tag orientation'),
    check('Leader', isOnUnlessOff('leader'), () => set('leader', !isOnUnlessOff('leader'))),
    ...viewNote(context),
  ];
};

const spot: Options<'spot'> = (context) => {
  const { isOnUnlessOff, pickText } = valueOptions(context);
  const hasLeader = isOnUnlessOff('leader');
  const faces = [
    { id: 'top', name: 'Top Elevation' },
    { id: 'bottom', name: 'Bottom Elevation' },
  ];
  return [
    check('Leader', hasLeader, () => context.command('place.leader')),
    offCheck('Shoulder', 'A shoulder comes with the leader', hasLeader),
    pickText('Display Elevations:', 'face', 'top', faces),
    ...viewNote(context),
  ];
};

const dimension: Options<'dimension'> = (context) => [
  {
    kind: 'choice',
    label: 'Pick:',
    value: 'individual',
    title: 'Entire Walls: coming soon',
    choices: [{ id: 'individual', name: 'Individual References' }],
    onChoice: () => {},
  },
  text(
    'Tab cycles the references under the cursor',
    'Walls: exterior, interior, start and end faces; doors and windows: centre; grids',
  ),
  ...viewNote(context),
];

const detailLine: Options<'detailLine'> = (context) => {
  const { isOnUnlessOff, textOf } = valueOptions(context);
  const isChaining = isOnUnlessOff('chain');
  return [
    lineStyle(context, "The document's line styles"),
    {
      kind: 'check',
      label: 'Chain',
      checked: isChaining,
      // Rectangles can't be chained.
      ...(textOf('drawMode') !== 'rect' && { onToggle: () => context.command('place.chain') }),
    },
    ...viewNote(context),
  ];
};

/** Options of annotation tools, keyed by tool. */
export const ANNOTATION_OPTIONS = {
  text(context) {
    const { isOn, pick } = valueOptions(context);
    return [
      check(
        'Leader',
        isOn('leader'),
        () => context.command('place.leader'),
        "The first click places the arrow's end, the second the text",
      ),
      pick('Align:', 'align', 0, choices('Left', 'Center', 'Right')),
      ...viewNote(context),
    ];
  },
  region: (context) => [
    lineStyle(context, "The region's boundary line style"),
    ...sketchOptions(context),
    ...viewNote(context),
  ],
  detailLine,
  cloud,
  keynote,
  dimension,
  spot,
  tag,
  roomTag: tag,
  tagAll: tag,
} satisfies OptionTable;
