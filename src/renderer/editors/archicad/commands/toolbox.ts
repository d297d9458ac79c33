import type { KeyChord } from '../../../kit/commands/command';
import type { ArchicadEditor, EditorCommand } from '../editorTypes';
import { iconFor } from './icons';

const selects =
  (tool: 'arrow' | 'marquee') =>
  ({ store, tools }: ArchicadEditor) => {
    tools.stop('exit');
    store.setState({ tool });
  };

export const selectionTools: readonly EditorCommand[] = [
  { id: 'tool.arrow', label: 'Arrow', ...iconFor('tool.arrow'), run: selects('arrow') },
  { id: 'tool.marquee', label: 'Marquee', ...iconFor('tool.marquee'), run: selects('marquee') },
];

const draws = (name: string, label: string, key?: KeyChord): EditorCommand => ({
  id: `tool.${name}`,
  label,
  ...iconFor(`tool.${name}`),
  write: true,
  draws: true,
  ...(key && { keys: [key] }),
});

export interface ToolboxGroup {
  readonly id: string;
  readonly label: string;
  readonly tools: readonly EditorCommand[];
}

/** The tools that draw, as Archicad sorts them. */
export const toolboxGroups: readonly ToolboxGroup[] = [
  {
    id: 'general',
    label: 'General',
    tools: [
      draws('mesh', 'Mesh'),
      draws('zone', 'Zone', 'Z'),
      draws('morph', 'Morph'),
      draws('opening', 'Opening'),
    ],
  },
  {
    id: 'architectural',
    label: 'Architectural',
    tools: [
      draws('wall', 'Wall', 'W'),
      draws('slab', 'Slab', 'S'),
      draws('column', 'Column', 'C'),
      draws('beam', 'Beam', 'B'),
      draws('roof', 'Roof', 'R'),
      draws('object', 'Object', 'O'),
      draws('door', 'Door', 'D'),
      draws('window', 'Window'),
      draws('curtainWall', 'Curtain Wall'),
      draws('skylight', 'Skylight'),
      draws('stair', 'Stair'),
      draws('railing', 'Railing'),
      draws('shell', 'Shell'),
      draws('lamp', 'Lamp'),
    ],
  },
  {
    id: 'viewpoint',
    label: 'Viewpoint',
    tools: [draws('section', 'Section'), draws('elevation', 'Elevation'), draws('worksheet', 'Worksheet')],
  },
  {
    id: 'document',
    label: 'Document',
    tools: [
      draws('dimension', 'Dimension'),
      draws('levelDimension', 'Level Dimension'),
      draws('radialDimension', 'Radial Dimension'),
      draws('angleDimension', 'Angle Dimension'),
      draws('text', 'Text', 'T'),
      draws('label', 'Label'),
      draws('gridElement', 'Grid Element'),
      draws('drawing', 'Drawing'),
      draws('line', 'Line'),
      draws('arc', 'Arc/Circle'),
      draws('polyline', 'Polyline'),
      draws('spline', 'Spline'),
      draws('fill', 'Fill'),
      draws('hotspot', 'Hotspot'),
    ],
  },
];
