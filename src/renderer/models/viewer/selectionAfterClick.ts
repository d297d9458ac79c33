/** What is selected once an element, or the space around the model, was clicked. */
export function selectionAfterClick(
  selection: readonly string[],
  clicked: string | null,
  additive: boolean,
): readonly string[] {
  if (clicked === null) return additive ? selection : [];
  const isSelected = selection.includes(clicked);
  if (additive) return isSelected ? selection.filter((id) => id !== clicked) : [...selection, clicked];
  // A click beside the selection first lets it go.
  return selection.length > 0 && !isSelected ? [] : [clicked];
}
