import { Box3 } from 'three';
import { type SeparatedElements, separateDistant } from '../../../shared/geometry/separateDistant';

interface Placed {
  readonly box: Box3;
}

/** Returns the box around the main part of a model, or null if nothing is visible. */
export function mainBoxOf(elements: readonly (Placed & { readonly visible: boolean })[]): Box3 | null {
  const { box } = mainElements(elements.filter(({ visible }) => visible));
  return box.isEmpty() ? null : box;
}

export interface MainElements<Element> extends Pick<SeparatedElements<Element>, 'distant'> {
  /** Box around all elements except the distant ones. Empty if there are none. */
  readonly box: Box3;
}

/** Returns the box around the main part of a model, and the elements that somebody has left far away. */
export function mainElements<Element extends Placed>(elements: readonly Element[]): MainElements<Element> {
  const { main, distant } = separateDistant(elements.filter(({ box }) => !box.isEmpty()));
  return { box: main.reduce((all, { box }) => all.union(box), new Box3()), distant };
}
