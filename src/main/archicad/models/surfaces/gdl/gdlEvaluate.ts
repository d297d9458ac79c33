import { Expression, QUOTES } from './Expression';
import { type SingleStatement, splitAt, statementsOf } from './statements';
import { type GdlValue, isTrue, numberIn, textIn, withElement } from './values';

interface GdlTexture {
  /** Name of an image file, or number of an image inside the library part. */
  readonly picture: string | number;
  readonly xSize: number;
  readonly ySize: number;
  /** Bits that define what the image's alpha channel is used for. */
  readonly mask: number;
  /** Rotation in degrees. */
  readonly angle: number;
}

/** A material that a library part defines in its scripts, with its texture. */
export interface GdlMaterialTexture extends GdlTexture {
  readonly material: string;
}

const STOPS = /^(?:end|exit|goto|gosub|return)$/;
/** Keywords that begin no assignment, even if the text after them looks like one. */
const NEVER_ASSIGNED =
  /^(?:if|for|next|while|endwhile|repeat|until|call|put|get|use|dim|parameters|values|lock|hotspot2?)$/;
const DEFINITION = new RegExp(
  `^define\\s+(texture|material)\\s+(([${QUOTES}]).*?(?:\\3|$)|[^\\s,]+)[\\s,]*(.*)$`,
  'i',
);

/**
 * Runs the part of a library part's scripts that determines the textures of its materials. Drawing commands,
 * jumps and loops are skipped, so a script always ends.
 */
export function gdlEvaluate(
  master: string,
  script3d: string,
  parameters: Readonly<Record<string, GdlValue>>,
): readonly GdlMaterialTexture[] {
  const run = new GdlRun(parameters);
  run.script(master);
  run.script(script3d);
  return run.materials;
}

class GdlRun {
  readonly materials: GdlMaterialTexture[] = [];
  readonly #textures = new Map<string, GdlTexture>();
  readonly #variables: Map<string, GdlValue>;

  constructor(parameters: Readonly<Record<string, GdlValue>>) {
    this.#variables = new Map(
      Object.entries(parameters).map(([name, value]) => [name.toLowerCase(), value] as const),
    );
  }

  script(text: string): void {
    const statements = statementsOf(text);
    let at = 0;
    for (let statement = statements[0]; statement; statement = statements[at]) {
      at += 1;
      if (statement.kind === 'else') at = statement.next;
      else if (statement.kind === 'if') {
        if (!isTrue(this.#value(statement.condition))) at = statement.next;
      } else if (this.#endsWith(statement)) return;
    }
  }

  /** Runs one statement. Returns whether the script ends there. */
  #endsWith(statement: SingleStatement): boolean {
    if (statement.kind === 'choice') {
      return this.#endsWith(isTrue(this.#value(statement.condition)) ? statement.yes : statement.no);
    }
    const { text } = statement;
    const [word = ''] = /^[a-z_~][\w~]*/.exec(text.toLowerCase()) ?? [];
    if (STOPS.test(word)) return true;
    if (word === 'define') this.#define(text);
    else if (!NEVER_ASSIGNED.test(word)) this.#assign(text);
    return false;
  }

  #value(source: string): GdlValue {
    return new Expression(source, this.#variables).value();
  }

  #define(text: string): void {
    const [, kind = '', nameSource = '', , rest = ''] = DEFINITION.exec(text) ?? [];
    const name = textIn(this.#value(nameSource));
    if (kind.toLowerCase() === 'texture') {
      const [picture = 0, xSize = 1, ySize = 1, mask = 0, angle = 0] =
        rest === '' ? [] : splitAt(',', rest).map((source) => this.#value(source));
      this.#textures.set(name.toLowerCase(), {
        picture: typeof picture === 'string' ? picture : Math.round(numberIn(picture)),
        xSize: numberIn(xSize),
        ySize: numberIn(ySize),
        mask: Math.round(numberIn(mask)),
        angle: numberIn(angle),
      });
      return;
    }
    const used = /\bind\s*\(\s*texture\s*,([^)]*)/i.exec(rest)?.[1];
    const texture = used !== undefined && this.#textures.get(textIn(this.#value(used)).toLowerCase());
    if (texture && name !== '') this.materials.push({ material: name, ...texture });
  }

  #assign(text: string): void {
    const statement = new Expression(text.replace(/^let\s+/i, ''), this.#variables);
    const name = statement.takeName();
    if (name === null) return;
    const indexes: GdlValue[] = [];
    while (statement.take('[')) {
      indexes.push(statement.value());
      statement.take(']');
    }
    if (!statement.take('=') || statement.take('=')) return;
    const value = statement.value();
    const [index, ...others] = indexes;
    if (index === undefined) this.#variables.set(name, value);
    // Assignments to two-dimensional arrays are ignored.
    else if (others.length === 0) {
      this.#variables.set(name, withElement(this.#variables.get(name), index, value));
    }
  }
}
