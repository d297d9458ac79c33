import { elementAt, type GdlValue, isTrue, numberIn, textIn } from './values';

/** Characters that enclose a text. It ends with the same character with which it begins. */
export const QUOTES = '"\'`´';

const TOKEN = new RegExp(
  [
    `([${QUOTES}])(?<text>.*?)(?:\\1|$)`,
    '(?<number>\\d+(?:\\.\\d*)?(?:[eE][+-]?\\d+)?|\\.\\d+(?:[eE][+-]?\\d+)?)',
    '(?<name>[A-Za-z_~][\\w~]*)',
    '(?<operator><>|<=|>=|\\*\\*|\\S)',
  ].join('|'),
  'gs',
);

type Token =
  | { readonly kind: 'value'; readonly value: GdlValue }
  | { readonly kind: 'name' | 'operator'; readonly text: string };

function tokensOf(source: string): readonly Token[] {
  return [...source.matchAll(TOKEN)].map(({ groups = {} }): Token => {
    const { text, number, name, operator = '' } = groups;
    if (text !== undefined) return { kind: 'value', value: text };
    if (number !== undefined) return { kind: 'value', value: Number(number) };
    return name === undefined
      ? { kind: 'operator', text: operator }
      : { kind: 'name', text: name.toLowerCase() };
  });
}

type Operation = (left: GdlValue, right: GdlValue) => GdlValue;

const truth =
  (test: (left: GdlValue, right: GdlValue) => boolean): Operation =>
  (left, right) =>
    test(left, right) ? 1 : 0;
const arithmetic =
  (work: (left: number, right: number) => number): Operation =>
  (left, right) => {
    const result = work(numberIn(left), numberIn(right));
    return Number.isFinite(result) ? result : 0;
  };

const areEqual = (left: GdlValue, right: GdlValue) =>
  typeof left === 'string' || typeof right === 'string'
    ? textIn(left) === textIn(right)
    : Math.abs(numberIn(left) - numberIn(right)) < 1e-6;
const areDifferent = (left: GdlValue, right: GdlValue) => !areEqual(left, right);
const isEither = truth((left, right) => isTrue(left) || isTrue(right));
const isOne = truth((left, right) => isTrue(left) !== isTrue(right));
const areBoth = truth((left, right) => isTrue(left) && isTrue(right));
const modulo = arithmetic((left, right) => (right === 0 ? 0 : left - right * Math.floor(left / right)));
const plus: Operation = (left, right) =>
  typeof left === 'string' || typeof right === 'string'
    ? textIn(left) + textIn(right)
    : numberIn(left) + numberIn(right);
const power = arithmetic((left, right) => left ** right);

/** Binary operators, from the lowest precedence to the highest. */
const LEVELS: readonly Readonly<Record<string, Operation>>[] = [
  { '|': isEither, or: isEither, '@': isOne, exor: isOne },
  { '&': areBoth, and: areBoth },
  {
    '=': truth(areEqual),
    '<>': truth(areDifferent),
    '#': truth(areDifferent),
    '<': truth((left, right) => numberIn(left) < numberIn(right)),
    '>': truth((left, right) => numberIn(left) > numberIn(right)),
    '<=': truth((left, right) => numberIn(left) <= numberIn(right)),
    '>=': truth((left, right) => numberIn(left) >= numberIn(right)),
  },
  { '+': plus, '-': arithmetic((left, right) => left - right) },
  {
    '*': arithmetic((left, right) => left * right),
    '/': arithmetic((left, right) => left / right),
    mod: modulo,
    '%': modulo,
  },
];

const radians = (degrees: number) => (degrees * Math.PI) / 180;

const FUNCTIONS: Readonly<Record<string, (...numbers: readonly number[]) => number>> = {
  abs: (x = 0) => Math.abs(x),
  int: (x = 0) => Math.floor(x),
  round_int: (x = 0) => Math.round(x),
  ceil: (x = 0) => Math.ceil(x),
  // Both functions return the square root, because existing objects also rely on the short name.
  sqr: (x = 0) => Math.sqrt(Math.max(0, x)),
  sqrt: (x = 0) => Math.sqrt(Math.max(0, x)),
  min: (...all) => (all.length > 0 ? Math.min(...all) : 0),
  max: (...all) => (all.length > 0 ? Math.max(...all) : 0),
  sgn: (x = 0) => Math.sign(x),
  sin: (x = 0) => Math.sin(radians(x)),
  cos: (x = 0) => Math.cos(radians(x)),
};

function call(name: string, given: readonly GdlValue[]): GdlValue {
  const [first = 0] = given;
  if (name === 'not') return isTrue(first) ? 0 : 1;
  if (name === 'strlen') return textIn(first).length;
  if (name === 'str') return textIn(first);
  return Object.hasOwn(FUNCTIONS, name) ? (FUNCTIONS[name]?.(...given.map(numberIn)) ?? 0) : 0;
}

/**
 * Evaluates values at the beginning of a line. Whatever can't be interpreted counts as 0, and nothing is ever
 * thrown.
 */
export class Expression {
  readonly #tokens: readonly Token[];
  #at = 0;

  constructor(
    source: string,
    private readonly variables: ReadonlyMap<string, GdlValue>,
  ) {
    this.#tokens = tokensOf(source);
  }

  /** Returns the next token if it is a name, otherwise null. */
  takeName(): string | null {
    const token = this.#tokens[this.#at];
    if (token?.kind !== 'name') return null;
    this.#at += 1;
    return token.text;
  }

  take(operator: string): boolean {
    const token = this.#tokens[this.#at];
    if (token?.kind !== 'operator' || token.text !== operator) return false;
    this.#at += 1;
    return true;
  }

  value(level = 0): GdlValue {
    const operations = LEVELS[level];
    if (!operations) return this.#power();
    let left = this.value(level + 1);
    for (;;) {
      const token = this.#tokens[this.#at];
      const operation =
        token && token.kind !== 'value' && Object.hasOwn(operations, token.text) && operations[token.text];
      if (!operation) return left;
      this.#at += 1;
      left = operation(left, this.value(level + 1));
    }
  }

  #power(): GdlValue {
    const base = this.#signed();
    return this.take('^') || this.take('**') ? power(base, this.#power()) : base;
  }

  #signed(): GdlValue {
    if (this.take('-')) return -numberIn(this.#signed());
    return this.take('+') ? this.#signed() : this.#primary();
  }

  #primary(): GdlValue {
    if (this.take('(')) {
      const value = this.value();
      this.take(')');
      return value;
    }
    const name = this.takeName();
    if (name === null) {
      const token = this.#tokens[this.#at];
      this.#at += 1;
      return token?.kind === 'value' ? token.value : 0;
    }
    if (this.take('(')) return call(name, this.#given());
    let value = this.variables.get(name) ?? 0;
    while (this.take('[')) {
      value = elementAt(value, this.value());
      this.take(']');
    }
    return value;
  }

  /** Evaluates the arguments of a function, including the closing parenthesis. */
  #given(): readonly GdlValue[] {
    const given: GdlValue[] = [];
    if (this.take(')')) return given;
    do given.push(this.value());
    while (this.take(','));
    this.take(')');
    return given;
  }
}
