import { type Css, frameCss, lettersCss, lineCss, placeInText, pt, sizeCss } from './shapeCss';
import { type Box, boxOf, EMU, frameOf, numberOf, pairOf, styleOf } from './vml';

/** Numbers of Word's own shapes. */
const TEXT_BOX = '202';
const LINES = ['20', '32'];

/** Mean width of a capital letter, as a multiple of the font size. */
const LETTER_WIDTH = 0.65;

/**
 * Turns the shapes of a part into text boxes, the only shapes whose text the library draws, and `drawShapes`
 * turns these into elements of the page. A group becomes a box that contains its members. Returns whether
 * anything had to be changed.
 */
export function completeShapes(root: Element, missing: Set<Element | null>): boolean {
  const boxes = new ShapeBoxes(root, missing);
  const drawings = root.querySelectorAll('r > pict, r > object');
  for (const drawing of drawings) {
    const shapes = [...drawing.children].filter(isShape);
    drawing.replaceWith(
      ...shapes.flatMap((shape) => {
        const frame = frameOf(shape);
        return boxes.draw(shape, frame, placeInText(shape, frame, root.matches('hdr, ftr'))) ?? [];
      }),
    );
  }
  // Some programs store drawings without a fallback.
  for (const drawing of root.querySelectorAll('graphicData[uri*="/wordprocessing"]')) missing.add(drawing);
  return drawings.length > 0;
}

/** Whether an element is a shape, and not a type, a lock or the data of an embedded file. */
const isShape = (element: Element) => element.matches('[style], line');

class ShapeBoxes {
  constructor(
    private readonly root: Element,
    /** Receives the drawings that can't be shown, or not completely. */
    private readonly missing: Set<Element | null>,
  ) {}

  /** Returns a shape as a text box, or null if it can't be drawn or is hidden. */
  draw(shape: Element, frame: Box, place: Css): Element | null {
    if (styleOf(shape).get('visibility') === 'hidden') return null;
    const part = (name: string) => shape.querySelector(`:scope > ${name}`);
    const rotation = numberOf(styleOf(shape).get('rotation'));
    const css = { ...place, ...(rotation ? { rotate: `${rotation}deg` } : {}) };
    const [, type = ''] = /_t(\d+)$/.exec(shape.getAttribute('type') ?? '') ?? [];
    if (shape.localName === 'group') return this.#box(css, this.#text(this.#membersOf(shape, frame)));
    const image = part('imagedata');
    if (image) return this.#box(css, this.#text([this.#picture(image, shape, frame)]));
    if (shape.localName === 'line' || LINES.includes(type)) {
      return this.#box(place, this.#text([this.#box(lineCss(shape, frame), this.#text([]))]));
    }
    const text = part('textbox');
    const words = part('textpath')?.getAttribute('string');
    if (words) return this.#box({ ...css, ...lettersCss(shape) }, this.#letters(words, frame));
    if (text || type === TEXT_BOX || /^(rect|roundrect|oval)$/.test(shape.localName)) {
      return this.#box(
        { ...css, ...frameCss(shape, text) },
        text?.querySelector('txbxContent') ?? this.#text([]),
      );
    }
    this.missing.add(shape.closest('pict, object'));
    return null;
  }

  #membersOf(group: Element, { width, height }: Box): readonly Element[] {
    const [columns, rows] = pairOf(group.getAttribute('coordsize'));
    const [x, y] = pairOf(group.getAttribute('coordorigin'));
    const [scaleX, scaleY] = [width / (columns || 1000), height / (rows || 1000)];
    return [...group.children].filter(isShape).flatMap((member) => {
      const own = boxOf(member, Number.parseFloat);
      const frame = {
        left: (own.left - x) * scaleX,
        top: (own.top - y) * scaleY,
        width: own.width * scaleX,
        height: own.height * scaleY,
      };
      const place = { position: 'absolute', left: pt(frame.left), top: pt(frame.top), ...sizeCss(frame) };
      return this.draw(member, frame, place) ?? [];
    });
  }

  #box(css: Css, text: Element): Element {
    const style = Object.entries(css)
      .map((rule) => rule.join(':'))
      .join(';');
    return this.#element('pict', {}, [
      this.#element('shape', { style }, [this.#element('textbox', {}, [text])]),
    ]);
  }

  #text(drawings: readonly Element[]): Element {
    const runs = drawings.map((drawing) => this.#element('r', {}, [drawing]));
    return this.#element('txbxContent', {}, runs.length > 0 ? [this.#element('p', {}, runs)] : []);
  }

  /** Returns words that fill their frame, such as a watermark. */
  #letters(words: string, { width, height }: Box): Element {
    const size = Math.min(height, width / (LETTER_WIDTH * words.length));
    const element = this.#element.bind(this);
    const format = element('rPr', {}, [element('sz', { val: String(Math.round(2 * size)) })]);
    const run = element('r', {}, [format, element('t', {}, [words])]);
    return element('txbxContent', {}, [element('p', {}, [run])]);
  }

  /** Returns a picture as newer files contain it, in the corner of its box. */
  #picture(image: Element, shape: Element, { width, height }: Box): Element {
    const id = [...image.attributes].find(({ localName }) => localName === 'id' || localName === 'relid');
    const crop = (side: string) => String(Math.round(numberOf(image.getAttribute(`crop${side}`)) * 100_000));
    const flip = styleOf(shape).get('flip') ?? '';
    const size = { cx: String(Math.round(width * EMU)), cy: String(Math.round(height * EMU)) };
    const frame = { flipH: String(flip.includes('x')), flipV: String(flip.includes('y')) };
    const element = this.#element.bind(this);
    const picture = element('pic', {}, [
      element('blipFill', {}, [
        element('blip', { embed: id?.value ?? '' }),
        element('srcRect', { l: crop('left'), t: crop('top'), r: crop('right'), b: crop('bottom') }),
      ]),
      element('spPr', {}, [element('xfrm', frame, [element('ext', size)])]),
    ]);
    const position = (name: string) =>
      element(name, { relativeFrom: 'page' }, [element('posOffset', {}, ['0'])]);
    return element('drawing', {}, [
      element('anchor', {}, [
        position('positionH'),
        position('positionV'),
        element('extent', size),
        element('wrapNone'),
        element('graphic', {}, [element('graphicData', {}, [picture])]),
      ]),
    ]);
  }

  #element(
    name: string,
    attributes: Readonly<Record<string, string>> = {},
    children: readonly (Node | string)[] = [],
  ) {
    const element = this.root.ownerDocument.createElementNS(this.root.namespaceURI, name);
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
    element.append(...children);
    return element;
  }
}

/** Turns the rendered text boxes into elements that grow with their text, which a drawing can't do. */
export function drawShapes(page: HTMLElement): void {
  for (const drawing of page.querySelectorAll('svg')) {
    const box = document.createElement('div');
    box.className = 'docx-shape';
    box.style.cssText = drawing.getAttribute('style') ?? '';
    box.style.minHeight = box.style.height;
    box.style.height = 'auto';
    box.append(...(drawing.querySelector('foreignObject')?.childNodes ?? []));
    // The library surrounds each drawing with an element that would begin a new line.
    drawing.parentElement?.replaceWith(box);
  }
}
