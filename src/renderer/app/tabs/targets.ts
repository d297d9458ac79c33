import { pathOfFileAddress } from '../files/paths';

/**
 * Removes surrounding punctuation from a file name found in a text. Keeps a closing bracket if the name also
 * contains the opening one, as in "Plan (alt)".
 */
export function cleanTarget(text: string): string {
  let target = text.trim();
  if (/^file:\/\//i.test(target)) target = pathOfFileAddress(target);
  target = target.replace(/^[`'"<([]+/, '');
  for (;;) {
    const last = target.at(-1) ?? '';
    const partner = { ')': '(', ']': '[' }[last];
    const paired = partner !== undefined && target.split(partner).length >= target.split(last).length;
    if (paired || !/[`'">)\],.;:]/.test(last)) return target;
    target = target.slice(0, -1);
  }
}

/**
 * Parses a path such as "/sub_walls/plan.pdf", with which agents refer to files of a sub-agent. It only looks
 * like an absolute path.
 */
export function subagentPathOf(target: string): { readonly id: string; readonly rest: string } | null {
  const [, id, rest] = /^\/(?:subagents\/)?(sub_[\w-]+)\/(.+)$/s.exec(target) ?? [];
  return id && rest ? { id, rest } : null;
}
