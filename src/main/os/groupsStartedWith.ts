import { readdirSync, readFileSync } from 'node:fs';

/**
 * Returns the process groups that contain a process with this entry, such as "NAME=value", in its
 * environment. Works only on Linux.
 */
export function groupsStartedWith(setting: string): Set<number> {
  const groups = new Set<number>();
  for (const pid of processIds()) {
    try {
      if (!readFileSync(`/proc/${pid}/environ`, 'latin1').split('\0').includes(setting)) continue;
      const stat = readFileSync(`/proc/${pid}/stat`, 'latin1');
      // The program's name is in brackets and may contain any characters. It is followed by state, parent and
      // group.
      const [, , group] = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      groups.add(Number(group));
    } catch {
      // The process belongs to another user or has just ended.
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
