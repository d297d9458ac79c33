import { QUOTES } from './Expression';

const TEXTS = new RegExp(`([${QUOTES}]).*?(?:\\1|$)`, 'g');

/** Returns the line with its texts replaced by underscores, so that only the code is searched. */
const withoutTexts = (line: string): string => line.replace(TEXTS, (text) => '_'.repeat(text.length));

/** Splits a line at a character, except inside texts, parentheses and brackets. */
export function splitAt(mark: string, line: string): readonly string[] {
  const plain = withoutTexts(line);
  const parts: string[] = [];
  let start = 0;
  let depth = 0;
  for (let at = 0; at < plain.length; at += 1) {
    const letter = plain.charAt(at);
    if (letter === '(' || letter === '[') depth += 1;
    else if (letter === ')' || letter === ']') depth = Math.max(0, depth - 1);
    else if (letter === mark && depth === 0) {
      parts.push(line.slice(start, at));
      start = at + 1;
    }
  }
  return [...parts, line.slice(start)].map((part) => part.trim());
}

/** A statement that can also follow THEN on the same line. */
export type SingleStatement =
  | { readonly kind: 'plain'; readonly text: string }
  | {
      readonly kind: 'choice';
      readonly condition: string;
      readonly yes: SingleStatement;
      readonly no: SingleStatement;
    };

export type Statement =
  | SingleStatement
  /** The beginning of a block. If the condition is false, the script continues at `next`. */
  | { readonly kind: 'if'; readonly condition: string; next: number }
  /**
   * Reached at the end of the first half of a block. The script then continues at `next`, after the block.
   */
  | { readonly kind: 'else'; next: number };

export function statementsOf(script: string): readonly Statement[] {
  const statements = linesOf(script).map(statementOf);
  const blocks: Extract<Statement, { next: number }>[] = [];
  for (const [at, statement] of statements.entries()) {
    const isEnd = statement.kind === 'plain' && /^endif$/i.test(statement.text);
    if (statement.kind === 'else' || isEnd) {
      const block = blocks.pop();
      if (block) block.next = at + 1;
      // An ELSE without a block has no effect.
      else if (statement.kind === 'else') {
        statement.next = at + 1;
        continue;
      }
    }
    if (statement.kind === 'if' || statement.kind === 'else') blocks.push(statement);
  }
  return statements;
}

/** Returns the lines without comments. A line that ends with a comma continues on the next one. */
function linesOf(script: string): readonly string[] {
  const lines: string[] = [];
  let begun = '';
  for (const line of script.split(/\r\n?|\n/)) {
    const comment = withoutTexts(line).indexOf('!');
    const text = (comment < 0 ? line : line.slice(0, comment)).trim();
    if (text === '') continue;
    begun = begun === '' ? text : `${begun} ${text}`;
    if (begun.endsWith(',')) continue;
    lines.push(begun);
    begun = '';
  }
  return [...lines, begun].flatMap((line) => splitAt(':', line)).filter((text) => text !== '');
}

function statementOf(text: string): Statement {
  if (/^else$/i.test(text)) return { kind: 'else', next: Number.POSITIVE_INFINITY };
  const condition = /^if\b(.*)\bthen$/i.exec(text)?.[1];
  return condition === undefined
    ? singleStatementOf(text)
    : { kind: 'if', condition, next: Number.POSITIVE_INFINITY };
}

function singleStatementOf(text: string): SingleStatement {
  const plain = withoutTexts(text);
  const [head, condition] = /^if\b(.*?)\bthen\b/i.exec(plain) ?? [];
  if (head === undefined || condition === undefined) return { kind: 'plain', text };
  const other = /\selse\s/i.exec(plain.slice(head.length));
  const end = other ? head.length + other.index : text.length;
  return {
    kind: 'choice',
    condition: text.slice(2, 2 + condition.length),
    yes: singleStatementOf(text.slice(head.length, end).trim()),
    no: singleStatementOf(text.slice(end + (other?.[0].length ?? 0)).trim()),
  };
}
