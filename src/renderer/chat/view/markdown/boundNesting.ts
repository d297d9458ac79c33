import type { Nodes, Parents, Root } from 'mdast';
import { mapProse } from './mapProse';

/** Maximum nesting depth, which is more than anyone writes. Each level uses a part of the page's stack. */
const MAX_LEVELS = 40;
const MARKER = String.raw`[ \t]*(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t]))`;
const MANY_MARKERS = new RegExp(`^(?:${MARKER}){${MAX_LEVELS}}`);
/** Matches a horizontal rule, which may have any length. */
const RULE = /^[ \t]*([-*])(?:[ \t]*\1)+[ \t]*$/;

/**
 * Limits the number of lists and quotes that a single line opens, because the parser takes seconds for a few
 * thousand.
 */
export function boundMarkers(text: string): string {
  return mapProse(text, (line) => {
    const [markers] = (!RULE.test(line) && MANY_MARKERS.exec(line)) || [];
    if (markers === undefined) return line;
    // As code, the rest of the line is shown as it was written.
    const rest = line.slice(markers.length).trim();
    return `${markers} ${rest === '' ? '' : `\`\` ${rest.replace(/`{2,}/g, '`')} \`\``}`;
  });
}

/** Replaces elements that are nested too deeply, such as emphasis within emphasis, with their source text. */
export function boundNesting() {
  return (tree: Root, file: { readonly value: unknown }): void => {
    const source = String(file.value);
    const waiting: (readonly [Parents, number])[] = [[tree, 0]];
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const [parent, depth] = next;
      for (const [at, child] of parent.children.entries()) {
        if (!('children' in child)) continue;
        if (depth < MAX_LEVELS * 2) waiting.push([child, depth + 1]);
        else (parent.children as Nodes[])[at] = { type: 'text', value: sourceOf(child, source) };
      }
    }
  };
}

/** Returns an element as it was written. */
export function sourceOf({ position }: Nodes, source: string): string {
  return source.slice(position?.start.offset, position?.end.offset);
}
