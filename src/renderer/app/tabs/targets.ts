import { pathOfFileAddress } from '../explorer/paths';

/**
 * A name out of running text, without the marks that stand around it. A closing bracket stays where its
 * partner is part of the name, as in "Plan (alt)".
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

/** "/sub_walls/plan.pdf": how agents name files of a sub-agent. It has the look of an absolute path. */
export function subagentPathOf(target: string): { readonly id: string; readonly rest: string } | null {
  const [, id, rest] = /^\/(?:subagents\/)?(sub_[\w-]+)\/(.+)$/s.exec(target) ?? [];
  return id && rest ? { id, rest } : null;
}
