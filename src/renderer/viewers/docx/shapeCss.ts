import { positionOnPage } from './pagePosition';
import { type Box, colourOf, isInCell, isOn, lengthOf, numberOf, pairOf, styleOf } from './vml';
import { type Point, readPath, sizeOf } from './vmlPath';

/** Distance in points from the left margin from which a floating object stands on the right of the text. */
export const RIGHT_HALF = 120;
/** Distance in points between a shape and the text beside it. */
const GAP = 9;
/** Distances between a frame and its text on the left, top, right and bottom. */
const INSETS = ['7.2pt', '3.6pt', '7.2pt', '3.6pt'];

/** Names of what a position is measured from, where newer drawings have another name. */
const AREAS: Readonly<Record<string, string>> = {
  'left-margin-area': 'leftMargin',
  'right-margin-area': 'rightMargin',
  'top-margin-area': 'topMargin',
  'bottom-margin-area': 'bottomMargin',
};

/** Width of a line in points from which its arrowheads grow with it. */
const MIN_HEAD = 2;

export type Css = Readonly<Record<string, string | undefined>>;

export const pt = (length: number): string => `${Number(length.toFixed(2))}pt`;

export const sizeCss = ({ width, height }: Box): Css => ({ width: pt(width), height: pt(height) });

/** Returns CSS for a shape that isn't in a group, and gives it its own room if the text flows around it. */
export function placeInText(shape: Element, frame: Box, isInHeader: boolean): Css {
  const style = styleOf(shape);
  // A horizontal rule across the page has no width of its own.
  if (isOn(shape, 'o:hr') && frame.width === 0) return { width: '100%', height: pt(frame.height) };
  const size = sizeCss(frame);
  if (style.get('position') !== 'absolute')
    return { display: 'inline-block', 'vertical-align': 'bottom', ...size };
  const axis = (name: 'horizontal' | 'vertical') => {
    const align = style.get(`mso-position-${name}`) ?? 'absolute';
    const relative = `mso-position-${name}-relative`;
    // LibreOffice states it for the members of a group only.
    const from =
      [shape, ...shape.children].map((each) => styleOf(each).get(relative)).find(Boolean) ?? 'text';
    const text = isInCell(shape) ? 'cell' : name === 'horizontal' ? 'column' : 'paragraph';
    return {
      align: align === 'absolute' ? null : align,
      from: from === 'text' || text === 'cell' ? text : (AREAS[from] ?? from),
    };
  };
  const [x, y] = [axis('horizontal'), axis('vertical')];
  // Only Word's own cover pages measure in thousandths of the page.
  const thousandths = style.get('mso-top-percent');
  const wrap = (!thousandths && shape.querySelector(':scope > wrap')?.getAttribute('type')) || 'none';
  // The text of a header doesn't flow around a drawing that is placed on the page.
  const isBesideText = y.from === 'paragraph' || y.from === 'cell';
  if (wrap === 'none' || (isInHeader && !isBesideText)) {
    return {
      position: 'absolute',
      'z-index': String(Number.parseInt(style.get('z-index') ?? '', 10) || 0),
      ...size,
      ...positionOnPage(
        { ...x, distance: pt(frame.left), size: pt(frame.width) },
        {
          ...y,
          distance: thousandths ? `${Number(thousandths) / 10}%` : pt(frame.top),
          size: pt(frame.height),
        },
      ),
    };
  }
  if (wrap === 'topAndBottom') return { 'margin-left': pt(frame.left), ...size };
  const isRight = x.align === 'right' || frame.left > RIGHT_HALF;
  const [side, other] = isRight ? ['right', 'left'] : ['left', 'right'];
  const top = isBesideText ? pt(Math.max(0, frame.top)) : '0';
  return { float: side, [`margin-${other}`]: pt(GAP), 'margin-top': top, ...size };
}

/** Returns fill, outline and padding of a text box. */
export function frameCss(shape: Element, text: Element | null): Css {
  const insets = (text?.getAttribute('inset') ?? '').split(',');
  const [left, top, right, bottom] = INSETS.map((inset, side) => insets[side] || inset).map((inset) =>
    pt(lengthOf(inset)),
  );
  return {
    'box-sizing': 'border-box',
    'align-content': { middle: 'center', bottom: 'end' }[styleOf(shape).get('v-text-anchor') ?? ''],
    ...(text && { padding: [top, right, bottom, left].join(' ') }),
    ...(isOn(shape, 'filled', true) && { background: fillOf(shape) }),
    ...(isOn(shape, 'stroked', true) && {
      border: `${pt(strokeWidth(shape))} ${isDashed(shape) ? 'dashed' : 'solid'} ${strokeColour(shape)}`,
    }),
    ...(shape.localName === 'oval' && { 'border-radius': '50%' }),
    ...(shape.localName === 'roundrect' && {
      'border-radius': `${100 * numberOf(shape.getAttribute('arcsize'), 0.2)}%`,
    }),
  };
}

/**
 * Returns CSS that draws the outline of a shape, or null if it has none that can be read. The tip of a callout is
 * outside of the frame, where only a border can have a picture.
 */
export function outlineCss(shape: Element, type: Element | undefined, { width, height }: Box): Css | null {
  const parts = readPath(shape, type);
  if (!parts) return null;
  const [columns, rows] = sizeOf(shape, type);
  const [left, top] = pairOf(shape.getAttribute('coordorigin'));
  const flip = styleOf(shape).get('flip') ?? '';
  let [minX, minY, maxX, maxY] = [0, 0, width, height];
  const place = (point: Point): string => {
    const across = (point[0] - left) / (columns || 1);
    const down = (point[1] - top) / (rows || 1);
    const x = width * (flip.includes('x') ? 1 - across : across);
    const y = height * (flip.includes('y') ? 1 - down : down);
    [minX, minY, maxX, maxY] = [Math.min(minX, x), Math.min(minY, y), Math.max(maxX, x), Math.max(maxY, y)];
    return `${x.toFixed(2)} ${y.toFixed(2)}`;
  };
  const isShown = (name: string) => isOn(shape, name, isOn(type, name, true));
  const weight = isShown('stroked') ? strokeWidth(shape) : 0;
  const head = headSize(weight);
  const paths = parts.map(({ steps, isFilled, isStroked }) => {
    const path = steps.map(([letter, points]) => letter + points.map(place).join(' ')).join('');
    const fill = isFilled && isShown('filled') ? fillOf(shape) : 'none';
    const stroke = isStroked && weight > 0 ? strokeColour(shape) : 'none';
    const ends = ['start', 'end'].map((end) => (hasHead(shape, end) ? `marker-${end}="url(#head)"` : ''));
    return `<path d="${path}" fill="${fill}" stroke="${stroke}" ${ends.join(' ')}/>`;
  });
  const dashes = isDashed(shape) ? `stroke-dasharray="${4 * weight} ${3 * weight}"` : '';
  const marker = `<marker id="head" viewBox="0 0 2 2" refX="2" refY="1" markerWidth="${head}" markerHeight="${head}" markerUnits="userSpaceOnUse" orient="auto-start-reverse"><path d="M0 0L2 1L0 2Z" fill="${strokeColour(shape)}"/></marker>`;
  // Lines and arrowheads are also drawn beside the points.
  const view = [minX - head, minY - head, maxX - minX + 2 * head, maxY - minY + 2 * head].join(' ');
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${view}">${marker}<g stroke-width="${weight}" ${dashes}>${paths.join('')}</g></svg>`;
  const outsets = [-minY, maxX - width, maxY - height, -minX].map((distance) => pt(distance + head));
  return {
    background: 'none',
    border: 'none',
    'border-image': `url("data:image/svg+xml,${encodeURIComponent(picture)}") 0 fill / 0 / ${outsets.join(' ')}`,
  };
}

/** Returns the colour that fills a shape, which can be translucent. */
function fillOf(shape: Element): string {
  const opacity = numberOf(shape.querySelector(':scope > fill')?.getAttribute('opacity'), 1);
  return `color-mix(in srgb, ${colourOf(shape.getAttribute('fillcolor'), 'white')} ${100 * opacity}%, transparent)`;
}

export const lettersCss = (shape: Element): Css => ({
  color: fillOf(shape),
  'line-height': '1',
  'text-align': 'center',
  'white-space': 'nowrap',
});

const strokeWidth = (shape: Element) => lengthOf(shape.getAttribute('strokeweight') ?? '0.75pt');
const isDashed = (shape: Element) =>
  /dash|dot/i.test(shape.querySelector(':scope > stroke')?.getAttribute('dashstyle') ?? '');
/** Returns the length and width of arrowheads. */
const headSize = (weight: number) => 3 * Math.max(weight, MIN_HEAD);
/** Whether a line has an arrowhead at its start or end. */
const hasHead = (shape: Element, end: string) =>
  !/^(none)?$/.test(shape.querySelector(':scope > stroke')?.getAttribute(`${end}arrow`) ?? '');
const strokeColour = (shape: Element) => colourOf(shape.getAttribute('strokecolor'), 'black');

/**
 * Returns CSS that draws a straight line, with its arrowheads, from one corner of its frame to the opposite
 * one.
 */
export function lineCss(shape: Element, { width, height }: Box): Css {
  const flip = styleOf(shape).get('flip') ?? '';
  const [x1, y1] = pairOf(shape.getAttribute('from'), Number.parseFloat);
  const [x2, y2] = pairOf(shape.getAttribute('to'), Number.parseFloat);
  const isLeftwards = flip.includes('x') || x2 < x1;
  const isUpwards = flip.includes('y') || y2 < y1;
  const weight = strokeWidth(shape);
  const head = headSize(weight);
  const length = Math.hypot(width, height);
  const angle = Math.atan2(isUpwards ? -height : height, isLeftwards ? -width : width);
  const edge = (head - weight) / 2;
  /** Upper half of an arrowhead, from the line to its tip. */
  const tip = [
    [head, edge],
    [head, 0],
    [0, head / 2],
  ] as const;
  const upper: readonly (readonly [x: number, y: number])[] = [
    ...(hasHead(shape, 'start') ? tip.toReversed() : [[0, edge] as const]),
    ...(hasHead(shape, 'end') ? tip.map(([x, y]) => [length - x, y] as const) : [[length, edge] as const]),
  ];
  const lower = upper.map(([x, y]) => [x, head - y] as const).reverse();
  return {
    position: 'absolute',
    left: pt(isLeftwards ? width : 0),
    top: pt((isUpwards ? height : 0) - head / 2),
    width: pt(length),
    height: pt(head),
    background: strokeColour(shape),
    'clip-path': `polygon(${[...upper, ...lower].map((point) => point.map(pt).join(' ')).join()})`,
    'transform-origin': '0 50%',
    rotate: `${angle}rad`,
  };
}
