import { countLabel } from '../../kit/text/text';

/** Returns the warning about the parts of a file that have no faces, if there are any. */
export const facelessWarning = (count: number): readonly string[] =>
  count > 0
    ? [`Left out ${countLabel(count, 'part')} without faces, such as lines, points and NURBS surfaces.`]
    : [];
