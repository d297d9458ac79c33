/** Returns the selection after a click on an element, or with null on the space around the model. */
export function selectionAfterClick(
  selection: readonly string[],
  clicked: string | null,
  additive: boolean,
): readonly string[] {
  if (clicked === null) return additive ? selection : [];
  const isSelected = selection.includes(clicked);
  if (additive) return isSelected ? selection.filter((id) => id !== clicked) : [...selection, clicked];
  // A click on another element first only clears the selection.
  return selection.length > 0 && !isSelected ? [] : [clicked];
}
