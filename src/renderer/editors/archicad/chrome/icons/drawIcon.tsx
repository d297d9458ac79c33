import type { ReactElement, SVGProps } from 'react';

export interface IconProps extends SVGProps<SVGSVGElement> {
  /** Size of the longer side in px. */
  readonly size?: number;
}

export type EditorIcon = (props: IconProps) => ReactElement;

/**
 * Drawing styles, from the lowest to the topmost layer. Everything not set here is drawn as a thin line in
 * the text colour.
 */
const MARKS = {
  tint: { fill: 'currentColor', fillOpacity: 0.14, stroke: 'none', fillRule: 'evenodd' },
  /** Cut material; see `hatchOf`. */
  hatch: { strokeWidth: 0.75, strokeOpacity: 0.8 },
  faint: { strokeOpacity: 0.45 },
  dashed: { strokeDasharray: '1.6 2.2' },
  /** Border of a selection area. */
  area: { strokeDasharray: '1.4 2.6' },
  axis: { strokeDasharray: '3 2.4 0.1 2.4' },
  line: {},
  /** The main element of the icon. */
  heavy: { strokeWidth: 1.4 },
  bold: { strokeWidth: 2 },
  solid: { fill: 'currentColor', strokeWidth: 0.6 },
  /** Each dot is a line without length, such as "M3 4h0". */
  dots: { strokeWidth: 2.4 },
  orange: { stroke: 'var(--ac-orange)', strokeDasharray: '1.6 3' },
  red: { stroke: 'var(--ac-red)', strokeWidth: 1.4 },
  green: { stroke: 'var(--ac-green)', strokeWidth: 1.4 },
  chevron: { stroke: 'var(--ac-chevron)', strokeWidth: 1.4 },
  /** A reference, or a mark for something that is added. */
  blue: { stroke: 'var(--ac-blue)', strokeWidth: 1.4 },
  blueAxis: { stroke: 'var(--ac-blue)', strokeDasharray: '1.6 2.2' },
  blueDots: { stroke: 'var(--ac-blue)', strokeWidth: 3 },
} satisfies Readonly<Record<string, SVGProps<SVGPathElement>>>;

type Mark = keyof typeof MARKS;

/** SVG paths of an icon, keyed by their drawing style. */
export type Drawing = { readonly [Name in Mark]?: string };

// In the order of the record, which determines what is drawn on top.
const MARK_NAMES = Object.keys(MARKS) as readonly Mark[];

interface Frame {
  readonly width: number;
  readonly height: number;
  /** Size of the longer side in px. */
  readonly size: number;
}

function draw(frame: Frame, drawing: Drawing, { size = frame.size, ...rest }: IconProps): ReactElement {
  const { width, height } = frame;
  const scale = size / Math.max(width, height);
  return (
    <svg
      viewBox={`0 0 ${width} ${height}`}
      width={Math.round(width * scale)}
      height={Math.round(height * scale)}
      fill="none"
      stroke="currentColor"
      strokeWidth={1.1}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...rest}
    >
      {MARK_NAMES.map((name) => drawing[name] && <path key={name} d={drawing[name]} {...MARKS[name]} />)}
    </svg>
  );
}

/**
 * Creates a square icon. Icons of up to 23 px use a grid of their own size, which keeps lines sharp. Larger
 * icons use a grid of 20 units.
 */
export function icon(drawing: Drawing, size = 20): EditorIcon {
  const grid = size > 23 ? 20 : size;
  return (props) => draw({ width: grid, height: grid, size }, drawing, props);
}

/** Creates the icon of a Toolbox tool. It has a grid of 28 by 22 units and a size of 30 by 24 px. */
export const toolIcon =
  (drawing: Drawing): EditorIcon =>
  (props) =>
    draw({ width: 28, height: 22, size: 30 }, drawing, props);

// Paths that many icons use

export const rect = (x: number, y: number, width: number, height: number): string =>
  `M${x} ${y}h${width}v${height}h${-width}z`;

export const circle = (x: number, y: number, r: number): string =>
  `M${x - r} ${y}a${r} ${r} 0 1 1 ${2 * r} 0a${r} ${r} 0 1 1 ${-2 * r} 0z`;

export const plus = (x: number, y: number, r = 2): string => `M${x - r} ${y}h${2 * r}M${x} ${y - r}v${2 * r}`;

const ANGLES = { right: 0, down: 90, left: 180, up: 270 } as const;

/** Returns the tip of an arrow for `line`. Angles are in degrees, clockwise from the right. */
export function head(x: number, y: number, towards: keyof typeof ANGLES | number, length = 3): string {
  const angle = typeof towards === 'number' ? towards : ANGLES[towards];
  const end = (turn: number) => {
    const back = ((angle + turn) * Math.PI) / 180;
    return `${round(x - length * Math.cos(back))} ${round(y - length * Math.sin(back))}`;
  };
  return `M${end(40)}L${x} ${y}L${end(-40)}`;
}

/** Returns the tip of a filled arrow for `solid`. */
export const fullHead = (...at: Parameters<typeof head>): string => `${head(...at)}z`;

const HATCH_STEP = 4.5;
const HATCH_MARGIN = 1.75;

/** Returns diagonal lines inside a rectangle. */
export function hatchOf(x: number, y: number, width: number, height: number): string {
  const left = x + HATCH_MARGIN;
  const top = y + HATCH_MARGIN;
  const right = x + width - HATCH_MARGIN;
  const bottom = y + height - HATCH_MARGIN;
  let lines = '';
  // Each line consists of the points with x + y = sum.
  for (let sum = left + top + HATCH_STEP / 2; sum < right + bottom; sum += HATCH_STEP) {
    const from = Math.max(left, sum - bottom);
    const to = Math.min(right, sum - top);
    if (to > from) lines += `M${round(from)} ${round(sum - from)}L${round(to)} ${round(sum - to)}`;
  }
  return lines;
}

const round = (value: number) => Math.round(value * 100) / 100;
