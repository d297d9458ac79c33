type Point = readonly [x: number, y: number, z: number];

const WIDTH = 640;
const HEIGHT = 420;
/** Units of the drawing per metre. */
const SCALE = 26;
const ANGLE = Math.PI / 6;
const STOREY = 1.7;
/** Height in metres of ducts and pipes above the floor. */
const SERVICES = 0.82 * STOREY;
const FOOTPRINT = [
  [0, 0],
  [4.2, 0],
  [4.2, 3],
  [0, 3],
] as const;
const GRID = Array.from({ length: 11 }, (_, line) => line - 3);

function isoPoint(x: number, y: number, z: number): readonly [number, number] {
  return [
    WIDTH / 2 + (x - y) * Math.cos(ANGLE) * SCALE,
    HEIGHT * 0.72 + (x + y) * Math.sin(ANGLE) * SCALE - z * SCALE,
  ];
}

function points(...corners: readonly Point[]): string {
  const pair = (corner: Point) =>
    isoPoint(...corner)
      .map((value) => value.toFixed(1))
      .join();
  return corners.map(pair).join(' ');
}

export interface IsometricPreviewProps {
  readonly levels: number;
  /** Index of the storey whose floor and ceiling are highlighted. */
  readonly selected: number | null;
  /** Whether only an outline is drawn, for an empty model. */
  readonly ghost: boolean;
}

export function IsometricPreview({ levels, selected, ghost }: IsometricPreviewProps) {
  const storeys = Array.from({ length: levels }, (_, storey) => storey);
  const slabs = [...storeys, levels];
  return (
    <svg
      role="img"
      aria-label="Isometric preview of a building model"
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      className="size-full fill-none stroke-current"
    >
      <g strokeOpacity={0.14}>
        {GRID.map((at) => (
          <g key={at}>
            <polyline points={points([at, -3, 0], [at, 6, 0])} />
            <polyline points={points([-3, at, 0], [7.2, at, 0])} />
          </g>
        ))}
      </g>
      <g strokeWidth={1.25} {...(ghost && { strokeDasharray: '4 4', opacity: 0.55 })}>
        {FOOTPRINT.map(([x, y]) => (
          <polyline
            key={`${x} ${y}`}
            strokeOpacity={0.45}
            points={points([x, y, 0], [x, y, levels * STOREY])}
          />
        ))}
        {slabs.map((slab) => (
          <polygon
            key={slab}
            strokeOpacity={0.6}
            fill="currentColor"
            fillOpacity={selected !== null && (slab === selected || slab === selected + 1) ? 0.16 : 0.05}
            points={points(...FOOTPRINT.map(([x, y]): Point => [x, y, slab * STOREY]))}
          />
        ))}
        {!ghost && storeys.map((storey) => <Services key={storey} height={storey * STOREY + SERVICES} />)}
      </g>
    </svg>
  );
}

function Services({ height: z }: { readonly height: number }) {
  return (
    <g strokeLinecap="round" strokeLinejoin="round" opacity={0.85}>
      <polyline
        stroke="#5B8DEF"
        strokeWidth={4}
        points={points([0.4, 0.8, z], [3.7, 0.8, z], [3.7, 2.2, z])}
      />
      <polyline
        stroke="#5B8DEF"
        strokeWidth={2.5}
        points={points([1.8, 0.8, z], [1.8, 2.6, z], [3, 2.6, z])}
      />
      <polyline stroke="#3FB68B" strokeWidth={2} points={points([0.5, 2.4, z - 0.25], [3, 2.4, z - 0.25])} />
    </g>
  );
}
