import { Box3, Matrix4, type Mesh, type MeshStandardMaterial, type Object3D, Vector3 } from 'three';
import { beforeAll, expect, test, vi } from 'vitest';
import { IfcAPI, LogLevel } from 'web-ifc';
import type { PreparedModel } from '../../preparedModel';
import { IfcModelBuilder } from './IfcModelBuilder';
import type { IfcEnd, IfcMessage } from './records';
import { guidOf, ifcOfWalls } from './testing/ifcOfWalls';
import { CUBE, PLACE, smallIfc } from './testing/smallIfc';
import { correctMissingValues } from './worker/missingValues';
import { readIfcModel } from './worker/readIfcModel';
import { SAMPLE } from './worker/warmUp';

const api = new IfcAPI();
beforeAll(async () => {
  await api.Init();
  api.SetLogLevel(LogLevel.LOG_LEVEL_OFF);
});

/** Loads a file as the loader does, but without workers. */
async function load(file: string, readers = 1): Promise<PreparedModel> {
  const builder = new IfcModelBuilder();
  let end: Omit<IfcEnd, 'kind'> = {
    storeys: [],
    frameOrigin: [0, 0, 0],
    roomCount: 0,
    zoneCount: 0,
    north: 0,
  };
  for (let index = 0; index < readers; index += 1) {
    const bytes = correctMissingValues(new TextEncoder().encode(file));
    const model = api.OpenModel(bytes);
    const take = (message: IfcMessage) => {
      if (message.kind === 'batch') builder.add(message, index);
      if (message.kind === 'end') end = message;
    };
    readIfcModel(api, model, take, { index, of: readers });
    api.CloseModel(model);
  }
  return builder.finish(end);
}

const walls = ifcOfWalls(2, 3);
/** Two triangles for each side of a box. */
const BOX_INDEXES = 36;

function materialOf({ objectsByElement }: PreparedModel, id: string): MeshStandardMaterial {
  const [group] = objectsByElement.get(id) as readonly [Object3D];
  return (group.children[0] as Mesh).material as MeshStandardMaterial;
}

const ZONE = "#9200=IFCSPATIALZONE('2O2Fr$t4X7Zf8NOew3FLZone',$,'Fire',$,$,$,#32,$,$);\n";
const HOLE = "#9300=IFCVOIDINGFEATURE('2O2Fr$t4X7Zf8NOew3FLHole',$,'Hole',$,$,#32,$,$,$);\n";
const ROOM = "#9100=IFCSPACE('2O2Fr$t4X7Zf8NOew3FLRoom',$,'1',$,$,$,$,$,.ELEMENT.,.INTERNAL.,$);\n";

test('products of an IFC file become elements with storeys and styles, and rooms and zones are counted', async () => {
  const model = await load(walls.replace('ENDSEC;\nEND-', `${ROOM}${ZONE}${HOLE}ENDSEC;\nEND-`));
  expect(model.elements).toHaveLength(6);
  expect(model.undrawn).toEqual({ 'IfcSpace (rooms, not drawn)': 1, 'IfcSpatialZone (zones, not drawn)': 1 });
  expect(model.elements).toContainEqual({
    id: guidOf('wall', 3),
    name: 'Wall 3',
    type: 'IfcWall',
    storey: 'Floor 1',
    storeyId: guidOf('storey', 1),
  });
  expect(model.storeys.map(({ name }) => name)).toEqual(['Floor 0', 'Floor 1']);

  const brick = materialOf(model, guidOf('wall', 0));
  expect([brick.name, brick.color.toArray()]).toEqual(['Brick', [0.7, 0.3, 0.2]]);
  expect(materialOf(model, guidOf('wall', 1))).toBe(brick);
  // This style is assigned to the material of the wall instead of its geometry.
  expect(materialOf(model, guidOf('wall', 3)).name).toBe('Plaster');
});

const STOREY = /(IFCBUILDINGSTOREY\([^#]*)#\d+(.*,)(\d\.\d+)\)/g;

test.each([
  ['stated in the file', walls, 3],
  [
    'of its elevation if all storeys are placed at zero',
    walls.replace(STOREY, '$1#11$2$3)').replace('.ELEMENT.,3.000', '.ELEMENT.,3.200'),
    3.2,
  ],
  ['of its elements if it isn’t placed', walls.replace(STOREY, '$1$$$2$3)'), 3],
  ['of its elements if all storeys have the height zero', walls.replace(STOREY, '$1#11$2 0.)'), 3],
  [
    'in metres, regardless of the unit',
    walls
      .replace('$,.METRE.', '.MILLI.,.METRE.')
      .replace(/(?<=IFCCARTESIANPOINT\(\()[^)]*/g, (at) =>
        at.replace(/[\d.]+/g, (size) => `${Number(size) * 1000}.`),
      ),
    3,
  ],
  [
    'in the unit of the project, also if the file has a library in another one',
    walls.replace(
      'DATA;',
      `DATA;
#9000=IFCSIUNIT(*,.LENGTHUNIT.,.MILLI.,.METRE.);
#9001=IFCUNITASSIGNMENT((#9000));
#9002=IFCPROJECTLIBRARY('library',$,$,$,$,$,$,$,#9001);`,
    ),
    3,
  ],
])('a storey has the height %s', async (_case, file, height) => {
  const [ground, first] = (await load(file)).storeys.map(({ elevation }) => elevation);
  expect(Number(first) - Number(ground)).toBeCloseTo(height);
});

/**
 * Returns the file with its products moved. The first point of the file is the origin of all shapes, and the
 * second one the zero level of the building, which may stay at sea level.
 */
function movedTo(file: string, offset: readonly number[], unit: number, isZeroAtSea: boolean): string {
  let points = 0;
  return file.replace(/(?<=IFCCARTESIANPOINT\(\()([\d.]+,[\d.]+,[\d.]+)(?=\))/g, (text) => {
    points += 1;
    if (points === 1 || (points === 2 && isZeroAtSea)) return text;
    return text
      .split(',')
      .map((value, at) => ((Number(value) + (offset[at] ?? 0)) / unit).toFixed(6))
      .join();
  });
}

const FEET = `#9001=IFCCONVERSIONBASEDUNIT(#9002,.LENGTHUNIT.,'FOOT',#9003);
#9002=IFCDIMENSIONALEXPONENTS(1,0,0,0,0,0,0);
#9003=IFCMEASUREWITHUNIT(IFCLENGTHMEASURE(0.3048),#9004);
#9004=IFCSIUNIT(*,.LENGTHUNIT.,$,.METRE.);
`;

test.each([
  ['at the origin', [0, 0, 0], 'metres', 0],
  ['above sea level', [0, 0, 430.25], 'metres', 0],
  ['below sea level, in millimetres', [12, -7, -3.5], 'millimetres', 0],
  ['deep in a mine, in centimetres', [-900, 40, -1250], 'centimetres', 0],
  ['in a national grid, in millimetres', [2_683_450, 1_247_300, 408], 'millimetres', 0],
  ['in a national grid', [400_123, 5_300_457, 512], 'metres', 0],
  ['above sea level, in feet', [100, 200, 1600], 'feet', 0],
  ['whose heights count from sea level', [0, 0, 430.25], 'metres', 430.25],
  ['whose heights count from sea level, in millimetres', [50, 60, -12], 'millimetres', -12],
  ['whose heights count from sea level, in a grid in feet', [400_123, 5_300_457, 90], 'feet', 90],
] as const)(
  'heights and places of a building %s are those of its file',
  async (_case, offset, unit, floor) => {
    const scale = { metres: 1, centimetres: 0.01, millimetres: 0.001, feet: 0.3048 }[unit];
    const inUnit = {
      metres: walls,
      centimetres: walls.replace('$,.METRE.', '.CENTI.,.METRE.'),
      millimetres: walls.replace('$,.METRE.', '.MILLI.,.METRE.'),
      feet: walls
        .replace(/(IFCUNITASSIGNMENT\(\()#\d+/, '$1#9001')
        .replace('ENDSEC;\nEND-', `${FEET}ENDSEC;\nEND-`),
    }[unit];
    const { storeys, frameOrigin, objectsByElement } = await load(
      movedTo(inUnit, offset, scale, floor !== 0),
    );
    expect(storeys.map(({ elevation }) => elevation.toFixed(3))).toEqual(
      [floor, floor + 3].map((height) => height.toFixed(3)),
    );
    // The last wall stands on the upper floor, ten metres from the corner of the building.
    const [wall] = objectsByElement.get(guidOf('wall', 5)) as readonly [Object3D];
    const box = new Box3().setFromObject(wall);
    const { x, z } = box.getCenter(new Vector3());
    expect(box.min.y).toBeCloseTo(floor + 3);
    const [east, north, up] = frameOrigin ?? [];
    expect([x + Number(east), Number(north) - z, up].map((value) => Number(value).toFixed(2))).toEqual(
      [offset[0] + 10, offset[1], 0].map((value) => value.toFixed(2)),
    );
  },
);

test('storeys with the same wrong height are corrected, and a distant wall keeps its size', async () => {
  const [, upper] = Array.from(
    walls.matchAll(/IFCBUILDINGSTOREY\([^#]*(#\d+)/g),
    ([, placement]) => placement,
  );
  const file = walls
    .replace(STOREY, `$1${upper}$2 3.)`)
    .replace('((5.000,0.000,3.000))', '((2000.000,0.000,3.000))');
  const { storeys, objectsByElement, root } = await load(file);
  const [wall] = objectsByElement.get(guidOf('wall', 3)) as readonly [Object3D];
  const floor = new Box3().setFromObject(wall).min.y;
  expect(storeys.at(-1)?.elevation).toBeCloseTo(floor);
  expect(new Box3().setFromObject(root).getSize(new Vector3()).x).toBeCloseTo(2004);
});

test('a building in a national grid is always at the same place near the origin, also if a survey point was left there', async () => {
  const grid = 2_683_450;
  const file = ifcOfWalls(1, 20).replace(/(?<=POINT\(\()[1-9]\d*(?=\.000,0\.000,[01]\.000)/g, (x) =>
    String(grid + Number(x)),
  );
  const placesOf = async () => {
    const { root, objectsByElement } = await load(file);
    root.updateMatrixWorld();
    return [0, 1, 19].map((wall) => {
      const [group] = objectsByElement.get(guidOf('wall', wall)) as readonly [Object3D];
      return new Box3().setFromObject(group).min.x;
    });
  };
  const places = await placesOf();
  const [survey = 0, first = 0, last = 0] = places;
  expect(survey).toBeLessThan(1000 - grid);
  expect(Math.abs(last)).toBeLessThan(1000);
  expect(last - first).toBeCloseTo(90, 5);
  // A slow reader posts each product by itself.
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => {
    now += 100;
    return now;
  });
  expect(await placesOf()).toEqual(places);
});

test.each([0, 2_683_440])(
  'a building %i m east keeps its place when a new version of its file lacks the first products',
  async (east) => {
    const file = movedTo(ifcOfWalls(1, 20), [east, 0, 0], 1, false);
    const placeOfLast = async (version: string) => {
      const [wall] = (await load(version)).objectsByElement.get(guidOf('wall', 19)) as readonly [Object3D];
      return new Box3().setFromObject(wall).min.x;
    };
    const withoutFirst = file.replaceAll(/^.*IFCWALL\('wall\d_.*$/gm, '');
    expect(await placeOfLast(withoutFirst)).toBeCloseTo(await placeOfLast(file));
  },
);

test('several readers return the same model as a single one', async () => {
  const stair = "#90000=IFCSTAIR('stair',$,$,$,$,$,$,$,$);\n";
  const file = ifcOfWalls(3, 250).replace('ENDSEC;\nEND-', `${stair}ENDSEC;\nEND-`);
  const contentOf = (model: PreparedModel) => {
    const elements = model.elements.map((element) => {
      const [group] = model.objectsByElement.get(element.id) as readonly [Object3D];
      const { min, max } = new Box3().setFromObject(group);
      const box = [...min.toArray(), ...max.toArray()].map((place) => place.toFixed(3));
      return [element.id, { element, box, style: materialOf(model, element.id).name }];
    });
    return { elements: Object.fromEntries(elements), storeys: model.storeys, undrawn: model.undrawn };
  };
  const whole = contentOf(await load(file));
  expect(Object.keys(whole.elements)).toHaveLength(750);
  expect(whole.undrawn).toEqual({ 'IfcStair (no shape of its own)': 1 });
  expect(contentOf(await load(file, 3))).toEqual(whole);
});

test('the first products of a large file are distributed over the whole building', () => {
  const model = api.OpenModel(new TextEncoder().encode(ifcOfWalls(5, 400)));
  const places: Vector3[] = [];
  readIfcModel(api, model, (message) => {
    if (message.kind !== 'batch') return;
    for (const { parts } of message.products) {
      places.push(
        new Vector3().setFromMatrixPosition(new Matrix4().fromArray([...(parts[0]?.placement ?? [])])),
      );
    }
  });
  api.CloseModel(model);
  expect(places).toHaveLength(2000);
  const sizeOf = (shown: Vector3[]) => new Box3().setFromPoints(shown).getSize(new Vector3());
  const part = sizeOf(places.slice(0, 20)).divide(sizeOf(places));
  expect(Math.min(...part.toArray())).toBeGreaterThan(0.7);
});

test('products with the same shape share a geometry, except one with a hole', async () => {
  const shapes = [...walls.matchAll(/IFCWALL\(.*?(#\d+),\$,\$\)/g)].map(([, shape]) => shape);
  const [first = '', second = '', third = ''] = shapes;
  const shared = walls
    .replace(new RegExp(`(IFCWALL.*)${second}`), `$1${first}`)
    .replace(new RegExp(`(IFCWALL.*)${third}`), `$1${first}`)
    .replace(new RegExp(`^.*'${guidOf('void', 1)}'.*$`, 'm'), '')
    .replace(new RegExp(`^.*'${guidOf('void', 2)}'.*$`, 'm'), '');
  const { objectsByElement } = await load(shared);
  const [holed, one, other] = [0, 1, 2].map((at) => {
    const [group] = objectsByElement.get(guidOf('wall', at)) as readonly [Object3D];
    return (group.children[0] as Mesh).geometry;
  });
  expect(one).toBe(other);
  expect(holed?.index?.count).toBeGreaterThan(one?.index?.count ?? Infinity);
});

test('the model that warms up the reader has a wall with a hole', async () => {
  const { elements, root } = await load(SAMPLE);
  expect(elements).toMatchObject([{ type: 'IfcWall' }]);
  const [wall] = root.getObjectsByProperty('isMesh', true) as Mesh[];
  expect(wall?.geometry.index?.count).toBeGreaterThan(BOX_INDEXES);
});

test('transparent styles become transparent materials', async () => {
  const model = await load(walls.replace(/(IFCSURFACESTYLERENDERING\(#\d+),0\./, '$1,0.75'));
  const glass = { name: 'Brick', transparent: true, opacity: 0.25, depthWrite: false };
  expect(materialOf(model, guidOf('wall', 0))).toMatchObject(glass);
});

test('levels of a file without storeys are guessed from its elements', async () => {
  const model = await load(walls.replaceAll(/^.*IFCRELCONTAINEDINSPATIALSTRUCTURE.*$/gm, ''));
  expect(model.elements).toContainEqual({ id: guidOf('wall', 0), name: 'Wall 0', type: 'IfcWall' });
  expect(model.storeys.map(({ name }) => name)).toEqual(['Level 1', 'Level 2']);
});

test('products without an id and storeys without a name get one', async () => {
  const model = await load(
    walls.replace(`IFCWALL('${guidOf('wall', 0)}'`, 'IFCWALL($').replace("'Floor 0'", '$'),
  );
  const id = expect.stringMatching(/^\d+$/);
  expect(model.elements).toContainEqual(expect.objectContaining({ id, name: 'Wall 0', storey: 'Storey 1' }));
});

test('a style is found through the assignment that older files contain', async () => {
  const [, brick] = /^(#\d+)=IFCSURFACESTYLE\('Brick'/m.exec(walls) ?? [];
  const assigned = walls
    .replaceAll(`(${brick})`, '(#9000)')
    .replace('DATA;', `DATA;\n#9000=IFCPRESENTATIONSTYLEASSIGNMENT((${brick}));`);
  expect(materialOf(await load(assigned), guidOf('wall', 0)).name).toBe('Brick');
});

test('single triangles have their own colours, but a cut shape has the most frequent one', async () => {
  const body = "'SweptSolid',(#9000)";
  const file = ifcOfWalls(1, 2)
    .replaceAll(/'SweptSolid',\(#\d+\)/g, (text, at, whole) =>
      // The openings keep their boxes.
      /IFCWALL/.test(whole.slice(at, at + 120)) ? body : text,
    )
    .replace(new RegExp(`^.*'${guidOf('void', 0)}'.*$`, 'm'), '')
    .replace(
      'DATA;',
      `DATA;
#9000=IFCTRIANGULATEDFACESET(#9001,$,.T.,((1,2,3),(1,2,2),(1,3,4),(1,2,5),(2,3,5),(3,4,5),(4,1,5)),$);
#9001=IFCCARTESIANPOINTLIST3D(((-1.,-1.,0.),(1.,-1.,0.),(1.,1.,0.),(-1.,1.,0.),(0.,0.,3.)));
#9002=IFCCOLOURRGBLIST(((1.,0.,0.),(0.,0.,1.)));
#9003=IFCINDEXEDCOLOURMAP(#9000,0.5,#9002,(1,2,1,2,2,2,2));`,
    );
  const { objectsByElement } = await load(file);
  const partsOf = (id: string) => {
    const [group] = objectsByElement.get(id) as readonly [Object3D];
    return (group.children as Mesh[]).map(({ geometry, material }) => [
      (material as MeshStandardMaterial).color.toArray(),
      (geometry.boundingBox as Box3).getSize(new Vector3()).z,
    ]);
  };
  expect(partsOf(guidOf('wall', 0))).toEqual([
    [[1, 0, 0], 0],
    [[0, 0, 1], 3],
  ]);
  expect(partsOf(guidOf('wall', 1))).toEqual([[[0, 0, 1], 3]]);
});

/** A storey that contains the given elements. Its line has the given id, and the next one is taken as well. */
const storey = (id: number, name: string, elements: string, place = PLACE, height = '$') => `
#${id}=IFCBUILDINGSTOREY('${name}',$,'${name}',$,$,${place},$,$,.ELEMENT.,${height});
#${id + 1}=IFCRELCONTAINEDINSPATIALSTRUCTURE('in ${name}',$,$,$,(${elements}),#${id});`;

/** A placement at a height in metres, which takes three lines. */
const placeAt = (id: number, height: number) => `
#${id}=IFCLOCALPLACEMENT(${PLACE},#${id + 1});
#${id + 1}=IFCAXIS2PLACEMENT3D(#${id + 2},$,$);
#${id + 2}=IFCCARTESIANPOINT((0.,0.,${height.toFixed(1)}));`;

test('parts and the contents of rooms are on the storey of their whole, also if only parts have a shape', async () => {
  const model = await load(
    smallIfc(`${placeAt(100, 6)}
#110=IFCROOF('roof',$,'Roof',$,$,#100,$,$,$);
#111=IFCELEMENTASSEMBLY('truss',$,'Truss',$,$,#100,$,$,$,$);
#112=IFCMEMBER('member',$,'Member',$,$,#100,${CUBE},$,$);
#113=IFCRELAGGREGATES('a',$,$,$,#110,(#111));
#114=IFCRELAGGREGATES('b',$,$,$,#111,(#112,#110));
#115=IFCWALL('wall',$,'Wall',$,$,${PLACE},${CUBE},$,$);
#116=IFCSPACE('room',$,'Room',$,$,${PLACE},$,$,$,$,$);
#117=IFCFURNITURE('chair',$,'Chair',$,$,${PLACE},${CUBE},$,$);
#118=IFCRELCONTAINEDINSPATIALSTRUCTURE('c',$,$,$,(#117),#116);
#120=IFCRELAGGREGATES('d',$,$,$,#130,(#116));
${storey(130, 'Ground', '#115', PLACE, '0.')}
${storey(140, 'Top', '#110', '#100', '6.')}
${storey(150, 'Parapet', '#999', '#100', '9.')}`),
  );
  expect(model.elements.map(({ name, storey }) => `${name} on ${storey}`).sort()).toEqual([
    'Chair on Ground',
    'Member on Top',
    'Wall on Ground',
  ]);
  expect(model.storeys.map(({ name, elevation }) => [name, elevation])).toEqual([
    ['Ground', 0],
    ['Top', 6],
  ]);
  expect(model).toMatchObject({
    emptyStoreys: ['Parapet'],
    undrawn: { 'IfcRoof (no shape of its own)': 1, 'IfcElementAssembly (no shape of its own)': 1 },
  });
});

test('a storey without a height has that of its elements', async () => {
  const { storeys } = await load(
    smallIfc(`${placeAt(100, 3)}${placeAt(103, 6)}
#110=IFCWALL('wall 0',$,$,$,$,${PLACE},${CUBE},$,$);
#111=IFCWALL('wall 1',$,$,$,$,#100,${CUBE},$,$);
#112=IFCSLAB('slab',$,$,$,$,#103,${CUBE},$,$);
${storey(120, 'Roof', '#112')}
${storey(130, 'Ground', '#110', PLACE, '0.')}
${storey(140, 'Upper', '#111', '#100', '3.')}`),
  );
  expect(storeys.map(({ name, elevation }) => `${name} ${elevation}`)).toEqual([
    'Ground 0',
    'Upper 3',
    'Roof 6',
  ]);
});

test('a file may mark missing values with a star', async () => {
  const starred = walls.replace(/(?<=[(,])\$(?=[,)])/g, '*').replace("'Wall 3'", "'3; 2 * (*,*)'");
  const { elements, storeys } = await load(starred);
  const plain = await load(walls);
  expect(storeys).toEqual(plain.storeys);
  expect(
    elements.map(({ name, ...rest }) => ({ ...rest, name: name?.replace('3; 2 * (*,*)', 'Wall 3') })),
  ).toEqual(plain.elements);
});

test('a road has no storeys, and its places are no elements', async () => {
  const pieces = [0, 1, 2, 3, 4].map(
    (at) => `#${110 + at}=IFCPAVEMENT('piece ${at}',$,$,$,$,${PLACE},${CUBE},$,$);`,
  );
  const model = await load(
    smallIfc(
      `#100=IFCROAD('road',$,'A 7',$,$,${PLACE},$,$,$,$);
#101=IFCROADPART('part',$,$,$,$,${PLACE},$,$,$,$,$);
${pieces.join('\n')}`,
      { schema: 'IFC4X3' },
    ),
  );
  expect(model).toMatchObject({ meshCount: 5, storeys: [], undrawn: {}, warnings: [] });
});

test('elements that can’t be drawn are reported, unless they have only lines', async () => {
  const wall = (id: number, items: string, type: string) => `
#${id}=IFCWALL('wall ${id}',$,$,$,$,${PLACE},#${id + 1},$,$);
#${id + 1}=IFCPRODUCTDEFINITIONSHAPE($,$,(#${id + 2}));
#${id + 2}=IFCSHAPEREPRESENTATION(#5,'Body','${type}',(${items}));`;
  const model = await load(
    smallIfc(`#100=IFCPOLYLINE((#3,#101));
#101=IFCCARTESIANPOINT((1.,0.,0.));
#102=IFCEXTRUDEDAREASOLID(#999,#4,#11,1.);
#103=IFCMAPPEDITEM(#104,$);
#104=IFCREPRESENTATIONMAP(#4,#112);
#105=IFCSLAB('slab',$,$,$,$,${PLACE},${CUBE},$,$);
${wall(110, '#100', 'Curve2D')}${wall(120, '#103', 'MappedRepresentation')}
${wall(130, '#102', 'SweptSolid')}${wall(140, '#999', 'Brep')}`),
  );
  expect(model.warnings).toEqual(['2 elements can’t be drawn and are missing here: Wall (2).']);
  expect(model.undrawn).toEqual({ 'IfcWall (no shape of its own)': 2, 'IfcWall (can’t be drawn)': 2 });
});

test('elements with impossible directions or references are reported, and all others are drawn', async () => {
  const model = await load(
    smallIfc(`#100=IFCAXIS2PLACEMENT3D(#3,#11,#11);
#101=IFCLOCALPLACEMENT($,#100);
#102=IFCCOLUMN('column',$,$,$,$,#101,${CUBE},$,$);
#103=IFCDIRECTION((0.,0.,0.));
#104=IFCEXTRUDEDAREASOLID(#10,#4,#103,1.);
#105=IFCSHAPEREPRESENTATION(#5,'Body','SweptSolid',(#104));
#106=IFCPRODUCTDEFINITIONSHAPE($,$,(#105));
#107=IFCBEAM('beam',$,$,$,$,${PLACE},#106,$,$);
#108=IFCSLAB('slab',$,$,$,$,${PLACE},${CUBE},$,$);
#109=IFCBOOLEANRESULT(.DIFFERENCE.,#109,#12);
#110=IFCSHAPEREPRESENTATION(#5,'Body','CSG',(#109));
#111=IFCPRODUCTDEFINITIONSHAPE($,$,(#110));
#112=IFCROOF('roof',$,$,$,$,${PLACE},#111,$,$);`),
  );
  expect(model.warnings).toEqual(['3 elements can’t be drawn and are missing here: Column, Beam, Roof.']);
  expect(new Box3().setFromObject(model.root).getSize(new Vector3()).toArray()).toEqual([1, 1, 1]);
});

test('each of several elements with the same GlobalId can be selected', async () => {
  const doubled = walls
    .replaceAll(guidOf('wall', 1), guidOf('wall', 0))
    .replaceAll(guidOf('wall', 2), guidOf('wall', 0));
  const { elements, objectsByElement } = await load(doubled);
  const named = (name: string) => elements.find((element) => element.name === name)?.id ?? '';
  expect(named('Wall 0')).toBe(guidOf('wall', 0));
  expect(named('Wall 1')).toMatch(/^\d+$/);
  expect(elements).toHaveLength(6);
  expect(elements.map(({ id }) => objectsByElement.get(id)?.length)).toEqual(Array(6).fill(1));
});

const RIGHT = '(0.5,0.8660254)';
const LEFT = '(-0.5,0.8660254)';
const TURNED = '(0.8660254,0.5,0.)';
const TURNED_BACK = '(0.8660254,-0.5,0.)';
const UNTURNED = '(1.,0.,0.)';

test.each([
  ['30° to the right', RIGHT, UNTURNED, UNTURNED, 30],
  ['in three dimensions, after their number', '(3.,-1.,0.,0.)', UNTURNED, UNTURNED, -90],
  ['after the number of dimensions', '(2.,0.5,0.8660254)', UNTURNED, UNTURNED, 30],
  ['up', '(6.1E-17,1.)', UNTURNED, UNTURNED, 0],
  ['to the right, and the site is turned', RIGHT, TURNED, UNTURNED, 0],
  ['to the left, and the site is turned', LEFT, TURNED, UNTURNED, 0],
  ['to the right, and the site is turned by another angle', RIGHT, '(0.,1.,0.)', UNTURNED, 30],
  ['to the right, and the site is turned without its building', RIGHT, TURNED, TURNED_BACK, 30],
  ['to the left, and the site is turned without its building', LEFT, TURNED, TURNED_BACK, -30],
])('north that a file states %s is read', async (_case, direction, site, building, expected) => {
  const { north } = await load(
    smallIfc(
      `#100=IFCDIRECTION(${direction});
#101=IFCDIRECTION(${site});
#102=IFCAXIS2PLACEMENT3D(#3,#11,#101);
#103=IFCLOCALPLACEMENT($,#102);
#104=IFCSITE('site',$,$,$,$,#103,$,$,$,$,$,$,$,$);
#105=IFCDIRECTION(${building});
#106=IFCAXIS2PLACEMENT3D(#3,#11,#105);
#107=IFCLOCALPLACEMENT(#103,#106);
#108=IFCBUILDING('building',$,$,$,$,#107,$,$,$,$,$,$);
#109=IFCSLAB('slab',$,$,$,$,${PLACE},${CUBE},$,$);`,
      { north: '#100' },
    ),
  );
  expect(north).toBeCloseTo(expected);
});

test('north of a georeferenced file is that of its map', async () => {
  const { north } = await load(
    smallIfc(
      `#100=IFCDIRECTION((0.,1.));
#101=IFCPROJECTEDCRS('EPSG:25832',$,$,$,$,$,$);
#102=IFCMAPCONVERSION(#5,#101,500000.,5400000.,300.,0.8660254,0.5,$);
#103=IFCSLAB('slab',$,$,$,$,${PLACE},${CUBE},$,$);`,
      { north: '#100' },
    ),
  );
  expect(north).toBeCloseTo(30);
});
