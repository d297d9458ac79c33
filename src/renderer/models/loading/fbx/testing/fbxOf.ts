type Value = string | number | readonly number[];

/** A record with its name, its values and the records inside. */
export type TestRecord = readonly [name: string, values: readonly Value[], records?: readonly TestRecord[]];

/** How a file is written: as text, or in a version of the binary format. */
export type FbxFormat = 'text' | 7400 | 7500;

/** Creates an FBX file. Names of objects are written as in text files, such as "Model::Wall". */
export function fbxOf(records: readonly TestRecord[], format: FbxFormat): Uint8Array<ArrayBuffer> {
  if (format === 'text') {
    const header = '; FBX 7.4.0 project file\nFBXHeaderExtension: {\n\tFBXVersion: 7400\n}\n';
    return new TextEncoder().encode(header + records.map((record) => textOf(record, '')).join(''));
  }
  const file = [...ascii('Kaydara FBX Binary  \0\x1a\0'), ...int(format, 4)];
  for (const record of records) file.push(...binaryOf(record, file.length, format));
  // The footer.
  return Uint8Array.from([...file, ...int(0, 256)]);
}

export const property = (name: string, ...values: readonly (string | number)[]): TestRecord => {
  const type = values.length === 3 ? 'Vector3D' : 'Number';
  return ['P', [name, name.startsWith('Lcl ') ? name : type, '', 'A', ...values]];
};

function textOf([name, values, records]: TestRecord, indent: string): string {
  const [first] = values;
  if (typeof first === 'object') {
    return `${indent}${name}: *${first.length} {\n${indent}\ta: ${first.join()}\n${indent}}\n`;
  }
  const line = values.map((value) => (typeof value === 'string' ? `"${value}"` : value)).join();
  if (!records) return `${indent}${name}: ${line}\n`;
  const inside = records.map((record) => textOf(record, `${indent}\t`)).join('');
  return `${indent}${name}: ${line} {\n${inside}${indent}}\n`;
}

function binaryOf([name, values, records = []]: TestRecord, start: number, version: number): number[] {
  const size = version >= 7500 ? 8 : 4;
  const written = values.flatMap((value) => binaryValue(name, value));
  const body = [name.length, ...ascii(name), ...written];
  const header = size * 3;
  for (const record of records) body.push(...binaryOf(record, start + header + body.length, version));
  if (records.length > 0) body.push(...int(0, header + 1));
  const end = start + header + body.length;
  return [...int(end, size), ...int(values.length, size), ...int(written.length, size), ...body];
}

function binaryValue(name: string, value: Value): number[] {
  if (typeof value === 'string') {
    const text = ascii(value.replace(/^(\w+)::(.*)/, '$2\0\x01$1'));
    return [...ascii('S'), ...int(text.length, 4), ...text];
  }
  if (typeof value === 'number') {
    if (Number.isInteger(value))
      return [...ascii('L'), ...new Uint8Array(BigInt64Array.of(BigInt(value)).buffer)];
    return [...ascii('D'), ...new Uint8Array(Float64Array.of(value).buffer)];
  }
  const isIndex = /Ind/.test(name);
  const bytes = new Uint8Array((isIndex ? Int32Array.from(value) : Float64Array.from(value)).buffer);
  return [
    ...ascii(isIndex ? 'i' : 'd'),
    ...int(value.length, 4),
    ...int(0, 4),
    ...int(bytes.length, 4),
    ...bytes,
  ];
}

const ascii = (text: string) => Array.from(text, (letter) => letter.charCodeAt(0));

/** Returns the bytes of a small number. */
const int = (value: number, size: number) =>
  Array.from({ length: size }, (_, place) => (place < 4 ? (value >>> (place * 8)) & 255 : 0));
