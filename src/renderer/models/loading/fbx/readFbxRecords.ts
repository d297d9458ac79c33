/** A record of an FBX file, such as a model with its properties. */
export interface FbxRecord {
  readonly name: string;
  /** Texts and numbers that follow the name. */
  readonly values: readonly (string | number)[];
  readonly records: readonly FbxRecord[];
}

/** Records that are read, with the path to them. Everything else is skipped, above all the vertices. */
const WANTED = new Set([
  'GlobalSettings',
  'Objects',
  'Model',
  'Geometry',
  'Properties70',
  'P',
  'Connections',
  'C',
]);
/** Wanted records without wanted ones inside. */
const CLOSED = new Set(['Geometry', 'P', 'C']);
const BINARY = 'Kaydara FBX Binary  \0';
const BINARY_HEADER_BYTES = 27;
const utf8 = new TextDecoder();
/** First version of the binary format whose positions have 64 bits. */
const LONG_VERSION = 7500;

/**
 * Reads the settings, parts and connections of a binary or text FBX file into a list. Throws if the file is
 * damaged or incomplete, after it has read what comes before.
 */
export function readFbxRecords(bytes: Uint8Array, top: FbxRecord[]): void {
  if (isBinaryFbx(bytes)) readBinary(bytes, top);
  else readText(utf8.decode(bytes), top);
}

export function isBinaryFbx(bytes: Uint8Array): boolean {
  return utf8.decode(bytes.subarray(0, BINARY.length)) === BINARY;
}

function readBinary(bytes: Uint8Array, top: FbxRecord[]): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const isLong = view.getUint32(BINARY_HEADER_BYTES - 4, true) >= LONG_VERSION;
  const size = isLong ? 8 : 4;
  const position = (at: number) => (isLong ? Number(view.getBigUint64(at, true)) : view.getUint32(at, true));

  /** Reads the records from a position up to the empty record that ends each list. */
  const readList = (list: FbxRecord[], start: number, limit: number): void => {
    let at = start;
    while (at < limit) {
      const end = position(at);
      if (end === 0) return;
      if (end <= at || end > limit) throw new Error('A record of the FBX file ends outside its list');
      const nameAt = at + size * 3 + 1;
      const valuesAt = nameAt + view.getUint8(nameAt - 1);
      const name = utf8.decode(bytes.subarray(nameAt, valuesAt));
      if (WANTED.has(name)) {
        const values = readValues(view, valuesAt, position(at + size));
        const records: FbxRecord[] = [];
        list.push({ name, values, records });
        if (!CLOSED.has(name)) readList(records, valuesAt + position(at + size * 2), end);
      }
      at = end;
    }
  };
  readList(top, BINARY_HEADER_BYTES, bytes.byteLength);
}

function readValues(view: DataView, start: number, count: number): readonly (string | number)[] {
  const values: (string | number)[] = [];
  let at = start;
  const take = (length: number, value: string | number) => {
    values.push(value);
    at += 1 + length;
  };
  while (values.length < count) {
    const type = String.fromCharCode(view.getUint8(at));
    if (type === 'C') take(1, view.getUint8(at + 1));
    else if (type === 'Y') take(2, view.getInt16(at + 1, true));
    else if (type === 'I') take(4, view.getInt32(at + 1, true));
    else if (type === 'F') take(4, view.getFloat32(at + 1, true));
    else if (type === 'D') take(8, view.getFloat64(at + 1, true));
    else if (type === 'L') take(8, Number(view.getBigInt64(at + 1, true)));
    else if (type === 'S') {
      const length = view.getUint32(at + 1, true);
      const text = new Uint8Array(view.buffer, view.byteOffset + at + 5, length);
      take(4 + length, utf8.decode(text));
    } else break; // No arrays are wanted.
  }
  return values;
}

const RECORD = /^\s*(\w+):(.*)/;
const VALUE = /"([^"]*)"|([^\s,"{][^,{]*)/g;

function readText(text: string, top: FbxRecord[]): void {
  /** Lists of the records that contain the current line, or null for those that are skipped. */
  const lists: (FbxRecord[] | null)[] = [top];
  for (const line of text.split(/[\r\n]+/)) {
    if (/^\s*;/.test(line)) continue;
    if (/^\s*\}\s*$/.test(line)) {
      lists.pop();
      continue;
    }
    const list = lists.at(-1);
    // The lines of skipped records can be very long.
    const [, name = '', rest = ''] = (list && RECORD.exec(line)) ?? [];
    const isWanted = list && WANTED.has(name);
    const records: FbxRecord[] = [];
    if (isWanted) list.push({ name, values: valuesIn(rest), records });
    if (line.trimEnd().endsWith('{')) lists.push(isWanted && !CLOSED.has(name) ? records : null);
  }
  if (lists.length !== 1) throw new Error('The brackets of the FBX file are incomplete');
}

function valuesIn(text: string): readonly (string | number)[] {
  return Array.from(text.matchAll(VALUE), ([, quoted, plain = '']) => quoted ?? Number(plain));
}
