/** Returns a script in JavaScript for Automation that lists windows. */
export function listScript(pid: number | null): string {
  const wanted = pid === null ? '{ visible: true }' : `{ _and: [{ visible: true }, { unixId: ${pid} }] }`;
  return `
    const events = Application('System Events');
    const shown = events.processes.whose(${wanted});
    const pids = shown.unixId();
    const names = shown.name();
    const fronts = shown.frontmost();
    const list = [];
    pids.forEach((pid, process) => {
      try {
        const windows = events.processes.whose({ unixId: pid })[0].windows;
        const titles = windows.name();
        const positions = windows.position();
        const sizes = windows.size();
        titles.forEach((title, index) => {
          const [x, y] = positions[index] || [0, 0];
          const [width, height] = sizes[index] || [0, 0];
          const focused = fronts[process] && index === 0;
          list.push({ id: pid + ':' + index, app: names[process], title, bounds: { x, y, width, height }, focused });
        });
      } catch (error) {
        // Some processes keep their windows to themselves.
      }
    });
    JSON.stringify(list);`;
}

/**
 * Returns an AppleScript that brings a window to the front. AppleScript counts from 1 and reserves many
 * common words. The script reports a missing process itself, because the system's error for it has the same
 * number as a missing permission.
 */
export function focusScript(pid: number, index: number): string {
  return `
    tell application "System Events"
      set matchingProcesses to every process whose unix id is ${pid}
      if matchingProcesses is {} then error "No process has the id ${pid}."
      set targetProcess to item 1 of matchingProcesses
      try
        perform action "AXRaise" of window ${index + 1} of targetProcess
      end try
      set frontmost of targetProcess to true
      if visible of targetProcess and (count of windows of targetProcess) > ${index} then
        return name of targetProcess
      end if
      return ""
    end tell`;
}
