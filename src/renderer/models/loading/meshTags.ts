/** Returns a function that tags the meshes of a file by name, or by number if they have none. */
export function meshTags(): (name: string | undefined) => string {
  let last = 0;
  return (name) => {
    if (name) return name;
    last += 1;
    return `mesh-${last}`;
  };
}
