import { Box3, type Mesh, type Object3D, Vector3 } from 'three';
import { describe, expect, test, vi } from 'vitest';
import type { PreparedModel } from '../../preparedModel';
import { loadFbx } from './fbxLoader';
import { type FbxFormat, fbxOf, property, type TestRecord } from './testing/fbxOf';

const IDENTITY = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

/** A triangle whose box is 1 m wide, 2 m high and 3 m deep. */
const shape = (id: number, points = [0, 0, 0, 100, 200, 0, 0, 0, 300]): TestRecord => [
  'Geometry',
  [id, 'Geometry::', 'Mesh'],
  [
    ['Vertices', [points]],
    ['PolygonVertexIndex', [[0, 1, -3]]],
  ],
];

const part = (id: number, name: string, kind: string, ...properties: readonly TestRecord[]): TestRecord => [
  'Model',
  [id, `Model::${name}`, kind],
  [
    ['Version', [232]],
    ['Properties70', [], properties],
  ],
];

interface TestFile {
  readonly settings?: readonly TestRecord[];
  readonly objects: readonly TestRecord[];
  /** Each child with its parent, and with the property of the parent to which it belongs. */
  readonly links: readonly (readonly [number, number, string?])[];
}

const load = ({ settings = [], objects, links }: TestFile, format: FbxFormat) =>
  loadFbx(
    fbxOf(
      [
        [
          'GlobalSettings',
          [],
          [
            ['Version', [1000]],
            ['Properties70', [], settings],
          ],
        ],
        ['Objects', [], objects],
        [
          'Connections',
          [],
          links.map(([child, parent, of]) => ['C', ['OO', child, parent, ...(of ? [of] : [])]]),
        ],
      ],
      format,
    ),
  );

const axes = (up: Vector3, front: Vector3): TestRecord[] => {
  const stated = { Up: up, Front: front, Coord: up.clone().cross(front) };
  return Object.entries(stated).flatMap(([name, axis]) => {
    const place = axis.toArray().findIndex(Boolean);
    return [property(`${name}Axis`, place), property(`${name}AxisSign`, axis.getComponent(place))];
  });
};
const Z_UP = axes(new Vector3(0, 0, 1), new Vector3(0, -1, 0));

/** Returns the lowest and highest corner of each element in metres. */
function boxes({ root, objectsByElement }: PreparedModel) {
  root.updateMatrixWorld(true);
  const corners = ([object]: readonly Object3D[]) => {
    const { min, max } = new Box3().setFromObject(object as Object3D);
    return [min, max].map((corner) => corner.toArray().map((value) => +value.toFixed(3) + 0));
  };
  return Object.fromEntries(Array.from(objectsByElement, ([id, objects]) => [id, corners(objects)]));
}

describe.each<FbxFormat>(['text', 7400, 7500])('in an FBX file (%s)', (format) => {
  test('a person has the size of its bones', async () => {
    const bone = (kind: string, id: number, ...records: readonly TestRecord[]): TestRecord => [
      'Deformer',
      [id, 'Deformer::', kind],
      records,
    ];
    const cluster = [
      ['Indexes', [[0, 1, 2]]],
      ['Weights', [[1, 1, 1]]],
      ['TransformLink', [IDENTITY]],
    ] as const;
    const model = await load(
      {
        objects: [
          shape(1),
          part(2, 'Person', 'Mesh'),
          part(3, 'Hip', 'LimbNode', property('Lcl Scaling', 100, 100, 100)),
          bone('Skin', 4, ['Version', [101]]),
          bone('Cluster', 5, ...cluster),
        ],
        links: [
          [1, 2],
          [2, 0],
          [3, 0],
          [4, 1],
          [5, 4],
          [3, 5],
        ],
      },
      format,
    );
    expect(boxes(model)).toEqual({
      Person: [
        [0, 0, 0],
        [100, 200, 300],
      ],
    });
  });

  test('parts in a single turned group keep their height if z is up', async () => {
    const group = [property('Lcl Translation', 0, 0, 500), property('Lcl Rotation', 0, 0, 90)];
    const model = await load(
      {
        settings: [...Z_UP, property('UnitScaleFactor', 100)],
        objects: [shape(1), part(2, 'Wall', 'Mesh'), part(3, 'House', 'Null', ...group)],
        links: [
          [1, 2],
          [2, 3],
          [3, 0],
        ],
      },
      format,
    );
    expect(boxes(model)).toEqual({
      Wall: [
        [-200, 500, -100],
        [0, 800, 0],
      ],
    });
  });

  test('copies of a shape have their own pivots', async () => {
    const pivot = (x: number) => property('GeometricTranslation', x, 0, 0);
    const model = await load(
      {
        objects: [shape(1), part(2, 'First', 'Mesh', pivot(100)), part(3, 'Second', 'Mesh', pivot(-110))],
        links: [
          [1, 2],
          [1, 3],
          [2, 0],
          [3, 0],
        ],
      },
      format,
    );
    expect(boxes(model)).toEqual({
      First: [
        [1, 0, 0],
        [2, 2, 3],
      ],
      Second: [
        [-1.1, 0, 0],
        [-0.1, 2, 3],
      ],
    });
  });

  test('hidden parts are left out, but not what hangs below them', async () => {
    const model = await load(
      {
        objects: [
          shape(1),
          part(2, 'Hidden', 'Mesh', property('Visibility', 0), property('Lcl Translation', 0, 700, 0)),
          part(3, 'Below', 'Mesh'),
        ],
        links: [
          [1, 2],
          [1, 3],
          [2, 0],
          [3, 2],
        ],
      },
      format,
    );
    expect(boxes(model)).toEqual({
      Below: [
        [0, 7, 0],
        [1, 9, 3],
      ],
    });
  });
});

test('up, south and east are those of an FBX file, whatever its axes are', async () => {
  const directions = [0, 1, 2].flatMap((place) =>
    [1, -1].map((sign) => new Vector3().setComponent(place, sign)),
  );
  const pairs = directions.flatMap((up) =>
    directions.filter((front) => up.dot(front) === 0).map((front) => [up, front] as const),
  );
  expect(pairs).toHaveLength(24);
  for (const [up, front] of pairs) {
    const tip = up.clone().cross(front).add(up.clone().multiplyScalar(2)).addScaledVector(front, 3);
    const points = [0, 0, 0, ...tip.multiplyScalar(100), 0, 0, 0];
    const file = {
      settings: axes(up, front),
      objects: [shape(1, points), part(2, 'Tip', 'Mesh')],
      links: [
        [1, 2],
        [2, 0],
      ] as const,
    };
    expect(boxes(await load(file, 'text'))).toEqual({
      Tip: [
        [0, 0, 0],
        [1, 2, 3],
      ],
    });
  }
});

test('a figure without its bones keeps its shape', async () => {
  const deformer = (id: number, kind: string, ...records: readonly TestRecord[]): TestRecord => [
    'Deformer',
    [id, 'Deformer::', kind],
    [['Version', [101]], ...records],
  ];
  const weights: TestRecord[] = [
    ['Indexes', [[0, 1, 2]]],
    ['Weights', [[1, 1, 1]]],
    ['TransformLink', [IDENTITY]],
  ];
  const objects = [
    shape(1),
    part(2, 'Person', 'Mesh'),
    deformer(4, 'Skin'),
    deformer(5, 'Cluster', ...weights),
  ];
  const links = [
    [1, 2],
    [2, 0],
    [4, 1],
    [5, 4],
  ] as const;
  expect(boxes(await load({ objects, links }, 'text'))).toEqual({
    Person: [
      [0, 0, 0],
      [1, 2, 3],
    ],
  });
});

test('a texture is repeated as often as its size on the surface demands', async () => {
  vi.stubGlobal('createImageBitmap', async () => ({ close() {} }));
  const file = {
    objects: [
      shape(1),
      part(2, 'Wall', 'Mesh'),
      ['Material', [3, 'Material::', ''], [['ShadingModel', ['phong']]]],
      [
        'Texture',
        [4, 'Texture::', ''],
        [
          ['FileName', ['brick.png']],
          ['Properties70', [], [property('Scaling', 0.25, 0.5, 1), property('Translation', 0.125, 0.25, 0)]],
        ],
      ],
      [
        'Video',
        [5, 'Video::', 'Clip'],
        [
          ['RelativeFilename', ['brick.png']],
          ['Content', ['AAAA']],
        ],
      ],
    ],
    links: [
      [1, 2],
      [2, 0],
      [3, 2],
      [4, 3, 'DiffuseColor'],
      [5, 4],
    ],
  } satisfies TestFile;
  const model = await load(file, 'text');
  const [wall] = (model.objectsByElement.get('Wall') ?? []) as readonly Mesh[];
  expect(wall?.material).toMatchObject({ map: { repeat: { x: 4, y: 2 }, offset: { x: -0.5, y: -0.5 } } });
});

test('an FBX file that is intact but can’t be read isn’t called damaged', async () => {
  const objects = [shape(1), part(2, 'Wall', 'Mesh')];
  const links: TestRecord[] = [['C', ['OO', 1, 2]]];
  const file = fbxOf(
    [
      ['Objects', [], objects],
      ['Connections', [], links],
    ],
    'text',
  );
  // The library only reads text files whose lines are indented by tabs.
  const text = new TextDecoder().decode(file).replaceAll('\t', '  ');
  const advice = 'Export it as a binary FBX or as glTF instead.';
  const loading = (content: string) => loadFbx(new TextEncoder().encode(content));
  await expect(loading(text)).rejects.toThrow(advice);
  await expect(loading(text.slice(0, -5))).rejects.not.toThrow(advice);
});
