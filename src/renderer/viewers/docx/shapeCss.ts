import { positionOnPage } from './pagePosition';
import { type Box, colourOf, isInCell, isOn, lengthOf, numberOf, pairOf, styleOf } from './vml';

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
  const axis = (name: 'horizontal' | 'vertical', side: 'left' | 'top', length: 'width' | 'height') => {
    const align = style.get(`mso-position-${name}`) ?? 'absolute';
    const relative = `mso-position-${name}-relative`;
    // LibreOffice states it for the members of a group only.
    const from =
      [shape, ...shape.children].map((each) => styleOf(each).get(relative)).find(Boolean) ?? 'text';
    const text = isInCell(shape) ? 'cell' : name === 'horizontal' ? 'column' : 'paragraph';
    // Word's own cover pages measure in thousandths of the page. A negative number stands for none.
    const thousandths = Number(style.get(`mso-${side}-percent`) ?? -1);
    return {
      align: align === 'absolute' ? null : align,
      from: from === 'text' || text === 'cell' ? text : (AREAS[from] ?? from),
      distance: thousandths < 0 ? pt(frame[side]) : `${thousandths / 10}%`,
      size: pt(frame[length]),
    };
  };
  const x = axis('horizontal', 'left', 'width');
  const y = axis('vertical', 'top', 'height');
  const isOnCover = y.distance.endsWith('%');
  const wrap = (!isOnCover && shape.querySelector(':scope > wrap')?.getAttribute('type')) || 'none';
  // The text of a header doesn't flow around a drawing that is placed on the page.
  const isBesideText = y.from === 'paragraph' || y.from === 'cell';
  if (wrap === 'none' || (isInHeader && !isBesideText)) {
    return {
      position: 'absolute',
      // LibreOffice doesn't say which shapes are behind the text.
      'z-index': style.get('z-index') ?? '-1',
      ...size,
      ...positionOnPage(x, y),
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
    // The text frames of LibreOffice, which have no name, don't say that they have no outline.
    ...(isOn(shape, 'stroked', shape.id !== '') && { border: strokeOf(shape) }),
    ...(shape.localName === 'oval' && { 'border-radius': '50%' }),
    ...(shape.localName === 'roundrect' && {
      'border-radius': `${100 * numberOf(shape.getAttribute('arcsize'), 0.2)}%`,
    }),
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

/** Returns the outline of a shape, which is also how a line is drawn. */
function strokeOf(shape: Element): string {
  const width = lengthOf(shape.getAttribute('strokeweight') ?? '0.75pt');
  const dashes = shape.querySelector(':scope > stroke')?.getAttribute('dashstyle') ?? '';
  return `${pt(width)} ${/dash|dot/i.test(dashes) ? 'dashed' : 'solid'} ${colourOf(shape.getAttribute('strokecolor'), 'black')}`;
}

/** Returns CSS that draws a straight line from one corner of its frame to the opposite one. */
export function lineCss(shape: Element, { width, height }: Box): Css {
  const flip = styleOf(shape).get('flip') ?? '';
  const [x1, y1] = pairOf(shape.getAttribute('from'), Number.parseFloat);
  const [x2, y2] = pairOf(shape.getAttribute('to'), Number.parseFloat);
  const isRising = (flip.includes('x') || x2 < x1) !== (flip.includes('y') || y2 < y1);
  return {
    position: 'absolute',
    left: '0',
    top: pt(isRising ? height : 0),
    width: pt(Math.hypot(width, height)),
    'border-top': strokeOf(shape),
    'transform-origin': '0 0',
    rotate: `${Math.atan2(isRising ? -height : height, width)}rad`,
  };
}
