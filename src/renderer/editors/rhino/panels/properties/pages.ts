import {
  AppWindow,
  Box,
  Focus,
  Frame,
  type LucideIcon,
  Mountain,
  Palette,
  PencilRuler,
  Scissors,
  Spline,
  Square,
  SquareStack,
  Sticker,
  Tags,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { RhinoObject } from '../../../../../shared/cad/rhino/document';
import { isSurfaceLike } from './objectChoices';
import { RhinoFocalBlurPage } from './RhinoFocalBlurPage';
import { RhinoMaterialPage } from './RhinoMaterialPage';
import { RhinoObjectPage } from './RhinoObjectPage';
import { RhinoSafeFramePage } from './RhinoSafeFramePage';
import { RhinoUserTextPage } from './RhinoUserTextPage';
import { RhinoViewportPage } from './RhinoViewportPage';

export type RhinoPropertiesPage = {
  readonly id: string;
  readonly title: string;
  readonly icon: LucideIcon;
} & (
  | { readonly body: ComponentType; readonly reason?: undefined }
  /** Why this page is available only in Rhino. */
  | { readonly reason: string; readonly body?: undefined }
);

const own = (id: string, title: string, icon: LucideIcon, body: ComponentType): RhinoPropertiesPage => ({
  id,
  title,
  icon,
  body,
});
const inRhino = (id: string, title: string, icon: LucideIcon, reason: string): RhinoPropertiesPage => ({
  id,
  title,
  icon,
  reason,
});

const NO_ACCESS = 'Rhino does not let plug-ins read or change this setting, so it stays in Rhino.';

const object = own('object', 'Object', Box, RhinoObjectPage);
const userText = own('usertext', 'Attribute User Text', Tags, RhinoUserTextPage);

const OF_SURFACES: readonly RhinoPropertiesPage[] = [
  object,
  own('material', 'Material', Palette, RhinoMaterialPage),
  inRhino(
    'texture',
    'Texture Mapping',
    SquareStack,
    'Texture mapping is edited in Rhino, where the mapping widget is.',
  ),
  inRhino('decals', 'Decals', Sticker, 'Decals are placed in Rhino, on the model.'),
  inRhino('displacement', 'Displacement', Mountain, NO_ACCESS),
  inRhino('shutlining', 'ShutLining', Scissors, NO_ACCESS),
  inRhino('thickening', 'Thickening', PencilRuler, NO_ACCESS),
  inRhino('softening', 'Edge Softening', Square, NO_ACCESS),
  userText,
];
const OF_CURVES = [object, inRhino('piping', 'Curve Piping', Spline, NO_ACCESS), userText];
const OF_OTHERS = [object, userText];
const OF_VIEWS = [
  own('viewport', 'Viewport', AppWindow, RhinoViewportPage),
  own('safeframe', 'Safe Frame', Frame, RhinoSafeFramePage),
  own('focalblur', 'Focal Blur', Focus, RhinoFocalBlurPage),
];

/** Returns the property pages for the selected objects, or for the active view if there are none. */
export function rhinoPropertiesPagesFor(
  objects: readonly Pick<RhinoObject, 'type'>[],
): readonly RhinoPropertiesPage[] {
  if (objects.length === 0) return OF_VIEWS;
  if (objects.every(isSurfaceLike)) return OF_SURFACES;
  return objects.every(({ type }) => type === 'Curve') ? OF_CURVES : OF_OTHERS;
}
