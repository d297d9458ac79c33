/** Distance in points from the left margin from which a shape stands on the right of the text. */
const RIGHT_HALF = 120;

/** Distance in points between a shape and the text beside it. */
const GAP = 9;

/**
 * Changes the shapes of a text, so that the library draws the text in all of them, and lets the text around them
 * flow as in Word. Returns whether anything had to be changed.
 */
export function completeShapes(root: Element): boolean {
  const boxes = root.querySelectorAll(':is(rect, roundrect, oval) > textbox');
  for (const box of boxes) drawOverShape(box);
  const wraps = root.querySelectorAll('shape > wrap');
  for (const wrap of wraps) placeInText(wrap);
  return boxes.length + wraps.length > 0;
}

/** Moves the text of a shape into a shape of its own at the same place. The library only draws text in `shape`. */
function drawOverShape(box: Element): void {
  const { parentElement: shape, ownerDocument, namespaceURI } = box;
  const style = shape?.getAttribute('style') ?? '';
  const [, height = '0'] = /(?:^|;)height:([^;]*)/.exec(style) ?? [];
  const over = ownerDocument.createElementNS(namespaceURI, 'shape');
  over.setAttribute('style', /absolute/.test(style) ? style : `${style};margin-top:-${height}`);
  over.append(box);
  shape?.after(over);
}

/** Gives a shape its own room. The library would draw it over the text. */
function placeInText(wrap: Element): void {
  const shape = wrap.parentElement;
  const style = shape?.getAttribute('style') ?? '';
  const type = wrap.getAttribute('type') ?? 'none';
  if (!shape || type === 'none' || !/position:absolute/.test(style)) return;
  const [, distance = '0'] = /margin-left:([^;]*)/.exec(style) ?? [];
  const isRight = /mso-position-horizontal:right/.test(style) || Number.parseFloat(distance) > RIGHT_HALF;
  const size = style.match(/(?:^|;)(?:width|height):[^;]*/g)?.join('') ?? '';
  const [side, other] = isRight ? ['right', 'left'] : ['left', 'right'];
  const place =
    type === 'topAndBottom' ? `margin-left:${distance}` : `float:${side};margin-${other}:${GAP}pt`;
  shape.setAttribute('style', `${place};${size}`);
}

/** Lets text boxes that have their own room grow with their text, which a drawing can't do. */
export function growTextBoxes(element: HTMLElement): void {
  for (const text of element.querySelectorAll('svg > g > foreignObject')) {
    const drawing = text.closest('svg');
    if (!drawing || drawing.style.position === 'absolute' || drawing.style.marginTop) continue;
    const box = document.createElement('div');
    box.style.cssText = drawing.style.cssText;
    box.style.minHeight = box.style.height;
    box.style.height = 'auto';
    box.append(...text.childNodes);
    drawing.replaceWith(box);
  }
}
