const EVERY_MS = 700;
const MAX_LENGTH = 120;

/**
 * Returns a function that turns Blender's output into progress messages for the user, at most one every 0.7
 * s.
 */
export function exportProgress(progress: (message: string) => void): (output: string) => void {
  let meshes = 0;
  let last = 0;
  return (output) => {
    const lines = output.split(/\r?\n/).filter((line) => line !== '');
    meshes += lines.filter((line) => line.includes('Primitives created')).length;
    const latest = lines.at(-1);
    if (latest === undefined || Date.now() - last < EVERY_MS) return;
    last = Date.now();
    if (meshes > 0) progress(`Exporting the scene… ${meshes.toLocaleString('en-US')} meshes`);
    else progress(latest.length > MAX_LENGTH ? `${latest.slice(0, MAX_LENGTH - 3)}…` : latest);
  };
}
