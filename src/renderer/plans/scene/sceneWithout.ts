import type { PlanDrawable, PlanScene } from '../planTypes';

/**
 * Returns a scene without some of its elements. This is faster than building the scene again, but lines that
 * were hidden between two elements stay hidden.
 */
export function sceneWithout(scene: PlanScene, omitted: ReadonlySet<string>): PlanScene {
  if (omitted.size === 0) return scene;
  const isShown = ({ element }: { readonly element: string }) => !omitted.has(element);
  const withoutEdges = (drawable: PlanDrawable): PlanDrawable => {
    // Only shared outlines have no element of their own.
    if (drawable.kind !== 'edges' || drawable.element !== '') return drawable;
    const edges = drawable.edges.filter(({ elements }) => !elements?.every((id) => omitted.has(id)));
    return edges.length === drawable.edges.length ? drawable : { ...drawable, edges };
  };
  return {
    ...scene,
    drawables: scene.drawables.filter(isShown).map(withoutEdges),
    hits: scene.hits.filter(isShown),
  };
}
