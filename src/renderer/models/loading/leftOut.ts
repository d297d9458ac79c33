import { countLabel } from '../../kit/text/text';

/** Returns the warnings about the parts of a file that aren't shown. */
export function leftOutWarnings({ hidden = 0, faceless = 0 }): readonly string[] {
  return [
    ...(hidden > 0 ? [`Left out ${countLabel(hidden, 'part')} that this file hides.`] : []),
    ...(faceless > 0
      ? [`Left out ${countLabel(faceless, 'part')} without faces, such as lines, points and NURBS surfaces.`]
      : []),
  ];
}
