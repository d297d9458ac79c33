import { createReadStream } from 'node:fs';
import { ifcGuidToUuid } from '../../../../shared/cad/ifcGuid';
import { decodeIfcLetters } from '../../../../shared/cad/ifcText';

export interface IfcSurfaceStyles {
  /** Names of all styles in the file. */
  readonly styles: ReadonlySet<string>;
  /** Names of the materials that only the scripts of library parts define, keyed by the element's GUID. */
  readonly objects: ReadonlyMap<string, ReadonlySet<string>>;
}

interface Style {
  readonly name: string;
  readonly looks: readonly number[];
}

/**
 * Upper limit for the components of a colour that counts as black. Materials that only a script defines are
 * exported as black.
 */
const BLACK = 0.004;
const MAP_LEVELS = 4;
/**
 * Size of the blocks in which the file is read. It is small enough for the core to handle other requests in
 * between.
 */
const CHUNK_BYTES = 256 * 1024;
const LINE_FEED = 10;

/**
 * Reads which surfaces an exported model uses. The file may have hundreds of megabytes, so it is read line by
 * line, and only the links between products and styles are kept. Archicad writes each entity on a single
 * line.
 */
export async function readIfcSurfaceStyles(
  path: string,
  surfaceNames: ReadonlySet<string>,
): Promise<IfcSurfaceStyles> {
  const links = new StyleLinks();
  let rest: Buffer = Buffer.alloc(0);
  for await (const chunk of createReadStream(path, { highWaterMark: CHUNK_BYTES })) {
    const bytes: Buffer = rest.length > 0 ? Buffer.concat([rest, chunk]) : chunk;
    let start = 0;
    for (let end = bytes.indexOf(LINE_FEED); end >= 0; end = bytes.indexOf(LINE_FEED, start)) {
      links.read(bytes.toString('latin1', start, end));
      start = end + 1;
    }
    rest = bytes.subarray(start);
  }
  links.read(rest.toString('latin1'));
  const styles = new Set([...links.styles.values()].flatMap(({ name }) => name || []));
  return { styles, objects: links.objectMaterials(surfaceNames) };
}

const ENTITY = /^#(\d+)\s*=\s*([A-Z0-9]+)\s*\((.*)\)\s*;\s*$/;
/**
 * Matches lines that may be relevant. Nearly all others define points, faces and the like, and are skipped
 * quickly.
 */
const WANTED =
  /^#\d+\s*=\s*(?:[A-Z0-9]+\s*\(\s*'|IFC(?:SURFACESTYLE|COLOURRGB|PRESENTATIONSTYLEASSIGNMENT|STYLEDITEM|SHAPEREPRESENTATION|PRODUCTDEFINITIONSHAPE|REPRESENTATIONMAP|MAPPEDITEM))/;

/** Collects the links between products and styles in an IFC file, keyed by entity number. */
class StyleLinks {
  readonly styles = new Map<number, Style>();
  readonly #lookColours = new Map<number, number>();
  readonly #colours = new Map<number, readonly number[]>();
  readonly #assignments = new Map<number, readonly number[]>();
  readonly #itemStyles = new Map<number, number[]>();
  readonly #representations = new Map<number, readonly number[]>();
  readonly #shapes = new Map<number, readonly number[]>();
  readonly #maps = new Map<number, number>();
  readonly #mappedItems = new Map<number, number>();
  readonly #products: (readonly [guid: string, shape: number])[] = [];

  read(line: string): void {
    if (!WANTED.test(line)) return;
    const [, digits, type, text = ''] = ENTITY.exec(line) ?? [];
    const id = Number(digits);
    const args = argumentsOf(text);
    const link = (links: Map<number, number>, index: number) => {
      const to = referenceIn(args[index]);
      if (to !== null) links.set(id, to);
    };
    switch (type) {
      case undefined:
        return;
      case 'IFCSURFACESTYLE':
        this.styles.set(id, { name: stepText(args[0]), looks: referencesIn(args[2]) });
        return;
      case 'IFCSURFACESTYLERENDERING':
      case 'IFCSURFACESTYLESHADING':
        link(this.#lookColours, 0);
        return;
      case 'IFCCOLOURRGB':
        this.#colours.set(id, args.slice(1, 4).map(Number));
        return;
      case 'IFCPRESENTATIONSTYLEASSIGNMENT':
        this.#assignments.set(id, referencesIn(text));
        return;
      case 'IFCSTYLEDITEM': {
        const item = referenceIn(args[0]);
        if (item === null) return;
        const known = this.#itemStyles.get(item);
        if (known) known.push(...referencesIn(args[1]));
        else this.#itemStyles.set(item, [...referencesIn(args[1])]);
        return;
      }
      case 'IFCSHAPEREPRESENTATION':
        this.#representations.set(id, referencesIn(args[3]));
        return;
      case 'IFCPRODUCTDEFINITIONSHAPE':
        this.#shapes.set(id, referencesIn(args[2]));
        return;
      case 'IFCREPRESENTATIONMAP':
        link(this.#maps, 1);
        return;
      case 'IFCMAPPEDITEM':
        link(this.#mappedItems, 0);
        return;
      default: {
        const shape = referenceIn(args[6]);
        const guid = /^'(.{22})'$/.exec(args[0] ?? '')?.[1];
        if (guid !== undefined && shape !== null) this.#products.push([guid, shape]);
      }
    }
  }

  objectMaterials(surfaceNames: ReadonlySet<string>): IfcSurfaceStyles['objects'] {
    const objects = new Map<string, ReadonlySet<string>>();
    const materials = new Map<number, string>();
    for (const [id, { name, looks }] of this.styles) {
      if (name !== '' && !surfaceNames.has(name) && this.#isBlack(looks)) materials.set(id, name);
    }
    if (materials.size === 0) return objects;

    const namesOfStyle = (id: number): readonly string[] => {
      const styles = materials.has(id) ? [id] : (this.#assignments.get(id) ?? []);
      return styles.flatMap((style) => materials.get(style) ?? []);
    };
    const known = new Map<number, ReadonlySet<string>>();
    const namesOf = (representation: number, levels = MAP_LEVELS): ReadonlySet<string> => {
      const before = known.get(representation);
      if (before) return before;
      const names = new Set<string>();
      // Stored before the items are read, so that a circular reference in the file ends here.
      known.set(representation, names);
      for (const item of this.#representations.get(representation) ?? []) {
        for (const style of this.#itemStyles.get(item) ?? []) {
          for (const name of namesOfStyle(style)) names.add(name);
        }
        const mapped = this.#maps.get(this.#mappedItems.get(item) ?? 0);
        if (mapped === undefined || levels === 0) continue;
        for (const name of namesOf(mapped, levels - 1)) names.add(name);
      }
      return names;
    };
    for (const [guid, shape] of this.#products) {
      const names = (this.#shapes.get(shape) ?? []).flatMap((representation) => [...namesOf(representation)]);
      const uuid = names.length > 0 ? ifcGuidToUuid(guid) : null;
      if (uuid) objects.set(uuid, new Set(names));
    }
    return objects;
  }

  #isBlack(looks: readonly number[]): boolean {
    for (const look of looks) {
      const colour = this.#colours.get(this.#lookColours.get(look) ?? 0);
      if (colour) return colour.length === 3 && colour.every((part) => part < BLACK);
    }
    return false;
  }
}

/** Splits the arguments at commas, except inside texts and lists. */
function argumentsOf(text: string): readonly string[] {
  const parts: string[] = [];
  let start = 0;
  let depth = 0;
  let isQuoted = false;
  for (let at = 0; at < text.length; at += 1) {
    const letter = text[at];
    // A doubled quote inside a text ends the text and begins it again.
    if (letter === "'") isQuoted = !isQuoted;
    else if (isQuoted) continue;
    else if (letter === '(') depth += 1;
    else if (letter === ')') depth -= 1;
    else if (letter === ',' && depth === 0) {
      parts.push(text.slice(start, at).trim());
      start = at + 1;
    }
  }
  return [...parts, text.slice(start).trim()];
}

function referenceIn(argument = ''): number | null {
  return /^#\d+$/.test(argument) ? Number(argument.slice(1)) : null;
}

const referencesIn = (argument = ''): readonly number[] =>
  [...argument.matchAll(/#(\d+)/g)].map(([, digits]) => Number(digits));

/** Decodes a text in an IFC file. Returns an empty text for any other argument. */
function stepText(argument = ''): string {
  const text = /^'(.*)'$/s.exec(argument)?.[1] ?? '';
  return decodeIfcLetters(text).replace(/''|\\\\/g, (doubled) => doubled.charAt(0));
}
