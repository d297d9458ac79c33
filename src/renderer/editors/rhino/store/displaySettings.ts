import type { RhinoDisplayMode, RhinoDisplaySettings, RhinoViewName } from '../editorTypes';

/** Order of the views in the grid, row by row. */
export const rhinoViewNames: readonly RhinoViewName[] = ['Top', 'Perspective', 'Front', 'Right'];

export const rhinoDisplayModes: readonly { readonly id: RhinoDisplayMode; readonly label: string }[] = [
  { id: 'wireframe', label: 'Wireframe' },
  { id: 'shaded', label: 'Shaded' },
  { id: 'rendered', label: 'Rendered' },
  { id: 'ghosted', label: 'Ghosted' },
  { id: 'xray', label: 'X-Ray' },
  { id: 'arctic', label: 'Arctic' },
];

export const defaultDisplaySettings = (title: RhinoViewName): RhinoDisplaySettings => ({
  locked: false,
  background: 'app',
  colors: ['#dfe1e5', '#a8acb4', '#dfe1e5', '#a8acb4'],
  flat: false,
  edges: true,
  curves: true,
  points: true,
  text: true,
  transparency: 0,
  zAxis: false,
  colorBackfaces: false,
  backface: '#b4b4b4',
  wallpaper: '',
  wallpaperShow: true,
  wallpaperGray: true,
  title,
});
