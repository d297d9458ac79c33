import { readdirSync, readFileSync } from 'node:fs';

/**
 * The process groups in which something runs that has this setting, such as "NAME=value", in its environment.
 * Only Linux tells.
 */
export function groupsStartedWith(setting: string): Set<number> {
  const groups = new Set<number>();
  for (const pid of processIds()) {
    try {
      if (!readFileSync(`/proc/${pid}/environ`, 'latin1').split('\0').includes(setting)) continue;
      const stat = readFileSync(`/proc/${pid}/stat`, 'latin1');
      // The program's name stands in brackets, and may hold anything. Then come its state, its parent and its group.
      const [, , group] = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      groups.add(Number(group));
    } catch {
      // It belongs to another user, or has just ended.
    }
  }
  return groups;
}

function processIds(): readonly string[] {
  try {
    return readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  } catch {
    return [];
  }
}
