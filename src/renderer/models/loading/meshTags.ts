/** Gives each mesh of a file its name as tag, or a number when it has none. */
export function meshTags(): (name: string | undefined) => string {
  let last = 0;
  return (name) => {
    if (name) return name;
    last += 1;
    return `mesh-${last}`;
  };
}
