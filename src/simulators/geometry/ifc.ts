import type { Point, Ring } from './points';
import { type Corner, meshOf, type Solid } from './solids';

export interface IfcProduct {
  /** GUID in the usual notation, not the short one of IFC. */
  readonly guid: string;
  /** Name of the entity in the IFC schema, in capitals. */
  readonly type: string;
  readonly name: string;
  readonly tag: string;
  readonly story: number;
  readonly solids: readonly Solid[];
  /** Openings in the product. Each has its own GUID and the product that fills it. */
  readonly voids?: readonly { readonly guid: string; readonly solid: Solid; readonly filledBy: string }[];
}

export interface IfcSurface {
  readonly name: string;
  readonly red: number;
  readonly green: number;
  readonly blue: number;
  /** Transparency from 0 to 1. */
  readonly transparency: number;
}

export interface IfcModel {
  readonly name: string;
  readonly guid: string;
  readonly stories: readonly {
    readonly guid: string;
    readonly index: number;
    readonly name: string;
    readonly level: number;
  }[];
  readonly surfaces: readonly IfcSurface[];
  readonly products: readonly IfcProduct[];
}

const DIGITS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_$';

/** Returns the 22 characters that represent a GUID in an IFC file. */
export function ifcGuid(guid: string): string {
  let rest = BigInt(`0x${guid.replaceAll('-', '')}`);
  let text = '';
  for (let index = 0; index < 22; index += 1) {
    text = `${DIGITS[Number(rest & 63n)]}${text}`;
    rest >>= 6n;
  }
  return text;
}

/** Returns a string literal. Characters outside ASCII are written as their codes. */
const quoted = (text: string): string =>
  `'${text
    .replaceAll('\\', '\\\\')
    .replaceAll("'", "''")
    .replace(
      /[^ -~]/g,
      (letter) => `\\X2\\${letter.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}\\X0\\`,
    )}'`;

const real = (value: number): string => {
  const text = Number(value.toFixed(6)).toString();
  return /[.e]/.test(text) ? text : `${text}.`;
};

/** Additional values that follow the tag, depending on the type. */
const endings: Readonly<Record<string, string>> = {
  IFCSLAB: ',.FLOOR.',
  IFCROOF: ',.HIP_ROOF.',
  IFCSTAIR: ',.STRAIGHT_RUN_STAIR.',
  IFCRAILING: ',.HANDRAIL.',
  IFCBUILDINGELEMENTPROXY: ',$',
  IFCDOOR: ',$,$',
  IFCWINDOW: ',$,$',
};

/** Writes the entities of a file. Each gets a number, by which others refer to it. */
class IfcWriter {
  readonly lines: string[] = [];

  add(type: string, ...values: readonly (string | number)[]): string {
    const id = `#${this.lines.length + 1}`;
    this.lines.push(
      // Archicad writes a space after the equals sign.
      `${id}= ${type}(${values.map((value) => (typeof value === 'number' ? real(value) : value)).join(',')});`,
    );
    return id;
  }

  point(...values: readonly number[]): string {
    return this.add('IFCCARTESIANPOINT', `(${values.map(real).join(',')})`);
  }

  axes(...origin: readonly number[]): string {
    return this.add('IFCAXIS2PLACEMENT3D', this.point(...origin), '$', '$');
  }

  curve(ring: Ring): string {
    const points = ring.map(({ x, y }: Point) => this.point(x, y));
    return this.add('IFCPOLYLINE', `(${[...points, points[0]].join(',')})`);
  }

  solid(solid: Solid, up: string): string {
    if (solid.kind === 'prism') {
      const holes = (solid.holes ?? []).map((hole) => this.curve(hole));
      const outline = this.curve(solid.outline);
      const profile =
        holes.length > 0
          ? this.add('IFCARBITRARYPROFILEDEFWITHVOIDS', '.AREA.', '$', outline, `(${holes.join(',')})`)
          : this.add('IFCARBITRARYCLOSEDPROFILEDEF', '.AREA.', '$', outline);
      return this.add(
        'IFCEXTRUDEDAREASOLID',
        profile,
        this.axes(0, 0, solid.bottom),
        up,
        solid.top - solid.bottom,
      );
    }
    const { vertices, faces } = meshOf(solid);
    const points = vertices.map(({ x, y, z }: Corner) => this.point(x, y, z));
    const sides = faces.map((face) => {
      const loop = this.add('IFCPOLYLOOP', `(${face.map((index) => points[index]).join(',')})`);
      return this.add('IFCFACE', `(${this.add('IFCFACEOUTERBOUND', loop, '.T.')})`);
    });
    return this.add('IFCFACETEDBREP', this.add('IFCCLOSEDSHELL', `(${sides.join(',')})`));
  }
}

/** Returns the text of an IFC file for a whole model. */
export function ifcFile(model: IfcModel): string {
  const file = new IfcWriter();
  const person = file.add('IFCPERSON', '$', "'Architect'", '$', '$', '$', '$', '$', '$');
  const office = file.add('IFCORGANIZATION', '$', "'Office'", '$', '$', '$');
  const author = file.add('IFCPERSONANDORGANIZATION', person, office, '$');
  const program = file.add('IFCAPPLICATION', office, "'1'", "'Simulator'", "'Simulator'");
  const history = file.add('IFCOWNERHISTORY', author, program, '$', '.ADDED.', '$', '$', '$', '0');
  const world = file.axes(0, 0, 0);
  const up = file.add('IFCDIRECTION', '(0.,0.,1.)');
  const context = file.add('IFCGEOMETRICREPRESENTATIONCONTEXT', '$', "'Model'", '3', '1.E-5', world, '$');
  const units = [
    ['LENGTHUNIT', 'METRE'],
    ['AREAUNIT', 'SQUARE_METRE'],
    ['VOLUMEUNIT', 'CUBIC_METRE'],
    ['PLANEANGLEUNIT', 'RADIAN'],
  ].map(([kind, unit]) => file.add('IFCSIUNIT', '*', `.${kind}.`, '$', `.${unit}.`));
  const root = (guid: string, name: string) => [quoted(ifcGuid(guid)), history, quoted(name), '$'];
  /**
   * Number of GUIDs generated for entities that exist only in the file. They are derived from this number, so
   * that the same model always gives the same file.
   */
  let made = 0n;
  const own = () => {
    made += 1n;
    const digits = (BigInt(`0x${model.guid.replaceAll('-', '')}`) ^ (made << 64n))
      .toString(16)
      .padStart(32, '0');
    return digits;
  };
  const project = file.add(
    'IFCPROJECT',
    ...root(model.guid, model.name),
    '$',
    '$',
    '$',
    `(${context})`,
    file.add('IFCUNITASSIGNMENT', `(${units.join(',')})`),
  );
  const here = file.add('IFCLOCALPLACEMENT', '$', world);
  const site = file.add(
    'IFCSITE',
    ...root(own(), 'Site'),
    '$',
    here,
    '$',
    '$',
    '.ELEMENT.',
    '$',
    '$',
    '$',
    '$',
    '$',
  );
  const building = file.add(
    'IFCBUILDING',
    ...root(own(), model.name),
    '$',
    here,
    '$',
    '$',
    '.ELEMENT.',
    '$',
    '$',
    '$',
  );
  const stories = new Map(
    model.stories.map(({ guid, index, name, level }) => [
      index,
      file.add('IFCBUILDINGSTOREY', ...root(guid, name), '$', here, '$', '$', '.ELEMENT.', level),
    ]),
  );
  const aggregate = (whole: string, parts: Iterable<string>) =>
    file.add(
      'IFCRELAGGREGATES',
      quoted(ifcGuid(own())),
      history,
      '$',
      '$',
      whole,
      `(${[...parts].join(',')})`,
    );
  aggregate(project, [site]);
  aggregate(site, [building]);
  aggregate(building, stories.values());

  const styles = new Map(
    model.surfaces.map(({ name, red, green, blue, transparency }) => {
      const color = file.add('IFCCOLOURRGB', '$', red, green, blue);
      const rendering = file.add(
        'IFCSURFACESTYLERENDERING',
        color,
        transparency,
        '$',
        '$',
        '$',
        '$',
        '$',
        '$',
        '.NOTDEFINED.',
      );
      const style = file.add('IFCSURFACESTYLE', quoted(name), '.BOTH.', `(${rendering})`);
      return [name, file.add('IFCPRESENTATIONSTYLEASSIGNMENT', `(${style})`)];
    }),
  );
  const shape = (solids: readonly Solid[]): string => {
    if (solids.length === 0) return '$';
    const items = solids.map((solid) => {
      const item = file.solid(solid, up);
      const style = styles.get(solid.surface);
      if (style) file.add('IFCSTYLEDITEM', item, `(${style})`, '$');
      return item;
    });
    const kind = solids.every((solid) => solid.kind === 'prism') ? 'SweptSolid' : 'Brep';
    const body = file.add('IFCSHAPEREPRESENTATION', context, "'Body'", `'${kind}'`, `(${items.join(',')})`);
    return file.add('IFCPRODUCTDEFINITIONSHAPE', '$', '$', `(${body})`);
  };

  const written = new Map<string, string>();
  const contained = new Map<number, string[]>();
  for (const { guid, type, name, tag, story, solids } of model.products) {
    const end = endings[type] ?? '';
    const id = file.add(type, ...root(guid, name), '$', here, shape(solids), `${quoted(tag)}${end}`);
    written.set(guid, id);
    const others = contained.get(story);
    if (others) others.push(id);
    else contained.set(story, [id]);
  }
  for (const { guid, voids = [] } of model.products) {
    for (const { guid: voidGuid, solid, filledBy } of voids) {
      const hole = file.add(
        'IFCOPENINGELEMENT',
        ...root(voidGuid, 'Opening'),
        '$',
        here,
        shape([solid]),
        '$',
      );
      const relation = () => [quoted(ifcGuid(own())), history, '$', '$'];
      file.add('IFCRELVOIDSELEMENT', ...relation(), written.get(guid) ?? '$', hole);
      const filling = written.get(filledBy);
      if (filling) file.add('IFCRELFILLSELEMENT', ...relation(), hole, filling);
    }
  }
  for (const [index, ids] of contained) {
    const story = stories.get(index);
    if (!story) continue;
    file.add(
      'IFCRELCONTAINEDINSPATIALSTRUCTURE',
      quoted(ifcGuid(own())),
      history,
      '$',
      '$',
      `(${ids.join(',')})`,
      story,
    );
  }
  const header = [
    'ISO-10303-21;',
    'HEADER;',
    "FILE_DESCRIPTION(('ViewDefinition [CoordinationView]'),'2;1');",
    `FILE_NAME(${quoted(`${model.name}.ifc`)},'2026-01-01T00:00:00',('Architect'),('Office'),'Simulator','Simulator','');`,
    "FILE_SCHEMA(('IFC2X3'));",
    'ENDSEC;',
    'DATA;',
  ];
  return [...header, ...file.lines, 'ENDSEC;', 'END-ISO-10303-21;', ''].join('\n');
}
