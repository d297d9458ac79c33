import type { CoverFill, PlanElement, PlanFill, PlanRing, Rgb } from '../../../shared/cad/plan';
import { longestEdgeDirection, projectionInterval } from '../../../shared/geometry/rings';
import type { FillSpec, PlanStyleMaps } from '../planTypes';
import { GREY, LIGHT_GREY, WHITE } from './styles';

export function solidFill(color: Rgb, alpha = 1): FillSpec {
  return { kind: 'solid', color, alpha, background: null };
}

export function fillSpecFor(fill: PlanFill | null | undefined, color: Rgb, background: Rgb | null): FillSpec {
  if (!fill) return { ...solidFill(LIGHT_GREY), background };
  const solid = (alpha: number): FillSpec => ({ kind: 'solid', color, alpha, background });
  switch (fill.kind) {
    case 'Empty':
      return { kind: 'none', color, alpha: 1, background };
    case 'Solid':
      return solid(opacityOf(fill.percent));
    case 'Vector':
    case 'Symbol':
      // The preview of this pattern is empty. A light tint shows that there is a fill.
      if (/^0+$/.test(fill.bitPattern)) return solid(0.18);
      return { kind: 'pattern', color, alpha: 1, background, pattern: fill.bitPattern };
    default:
      return solid(0.3);
  }
}

/**
 * Converts a percentage into an opacity. Values up to 1 are already fractions, and 0 means that the value is
 * missing.
 */
function opacityOf(percent = 0): number {
  if (!(percent > 0)) return 1;
  return Math.min(1, percent <= 1 ? percent : percent / 100);
}

/**
 * Returns the named fill drawn with the given pens. Without a positive background pen, the background is
 * transparent.
 */
export function penFill(
  maps: PlanStyleMaps,
  fill: string | null | undefined,
  color: Rgb,
  backgroundPen: number,
): FillSpec {
  const background = backgroundPen > 0 ? maps.penColor(backgroundPen, WHITE) : null;
  return fillSpecFor(maps.fills.get(fill ?? ''), color, background);
}

export function coverFillOf({ fill, foreground, background }: CoverFill, maps: PlanStyleMaps): FillSpec {
  return penFill(maps, fill, maps.penColor(foreground, GREY), background);
}

export function cutFillOf(element: PlanElement, maps: PlanStyleMaps, material = element.material): FillSpec {
  const style = maps.materialFill(material);
  const background = element.pens?.cutFillBackground ?? 0;
  return fillSpecFor(
    style?.fill,
    maps.penColor(element.pens?.cutFill ?? style?.pen),
    background > 0 ? maps.penColor(background, WHITE) : WHITE,
  );
}

/**
 * Returns the fill for one ring of a composite. Each ring is the cut of a skin, which can be identified only
 * by its thickness.
 */
export function compositeFillOf(element: PlanElement, ring: PlanRing, maps: PlanStyleMaps): FillSpec {
  const [first, ...others] = maps.composite(element.composite)?.skins ?? [];
  if (!first) return cutFillOf(element, maps);
  const along = longestEdgeDirection([ring]);
  if (!along) return cutFillOf(element, maps, first.material);
  const [from, to] = projectionInterval(ring, { x: -along.y, y: along.x });
  const misfit = (skin: { readonly thickness: number }) => Math.abs(skin.thickness - (to - from));
  const skin = others.reduce((best, next) => (misfit(next) < misfit(best) ? next : best), first);
  return cutFillOf(element, maps, skin.material);
}

/** Returns the shade from an id such as "Shade 35". Architects use such hatches to darken areas. */
export function shadeOfId(id: string): number | undefined {
  const percent = Number(/^Shade (\d{1,2})$/.exec(id)?.[1]);
  return percent >= 1 ? percent / 100 : undefined;
}
