/** Of the text that is parsed in one step. */
const STEP = 200_000;

/** As `JSON.parse`, but step by step through the long list that a file has under this name. */
export function* parseJsonSteps(text: string, name: string): Generator<void, unknown> {
  const head = `"${name}":[`;
  const start = text.indexOf(head) + head.length;
  if (start < head.length) return JSON.parse(text);
  const items: unknown[] = [];
  const take = (from: number, to: number) => {
    for (const item of JSON.parse(`[${text.slice(from, to)}]`)) items.push(item);
  };
  let [from, at, depth] = [start, start, 0];
  for (; at < text.length && depth >= 0; at += 1) {
    const letter = text[at];
    if (letter === '"') at = endOfText(text, at);
    else if (letter === '{' || letter === '[') depth += 1;
    else if (letter === '}' || letter === ']') depth -= 1;
    else if (letter === ',' && depth === 0 && at - from > STEP) {
      take(from, at);
      from = at + 1;
      yield;
    }
  }
  const end = at - 1;
  take(from, end);
  yield;
  const rest = JSON.parse(text.slice(0, start) + text.slice(end));
  // Something else in the file may bear the same name.
  const isOnly = !text.includes(head, end) && Array.isArray(rest[name]) && rest[name].length === 0;
  return isOnly ? { ...rest, [name]: items } : JSON.parse(text);
}

/** Where the quote stands that ends a text. */
function endOfText(text: string, start: number): number {
  for (let at = start + 1; ; at += 1) {
    at = text.indexOf('"', at);
    if (at < 0) return text.length;
    let slashes = 0;
    while (text[at - 1 - slashes] === '\\') slashes += 1;
    if (slashes % 2 === 0) return at;
  }
}
