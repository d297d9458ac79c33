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
      // Without a dot of a pattern, a light tint tells that there is a fill at all.
      if (/^0+$/.test(fill.bitPattern)) return solid(0.18);
      return { kind: 'pattern', color, alpha: 1, background, pattern: fill.bitPattern };
    default:
      return solid(0.3);
  }
}

/** Up to 1 it is a share, above that a percentage; 0 stands for an absent one. */
function opacityOf(percent = 0): number {
  if (!(percent > 0)) return 1;
  return Math.min(1, percent <= 1 ? percent : percent / 100);
}

/** The fill of a named attribute, drawn by pens. A background pen of 0 or below leaves the ground open. */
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

/** A composite's rings are its skins; which one a ring is, only its width tells. */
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

/** Architects shade by hatches whose ID says how dark: "Shade 35". */
export function shadeOfId(id: string): number | undefined {
  const percent = Number(/^Shade (\d{1,2})$/.exec(id)?.[1]);
  return percent >= 1 ? percent / 100 : undefined;
}
