const resting = new CSSStyleSheet();
resting.replaceSync('* { caret-color: transparent !important; caret-animation: manual !important }');

/**
 * Hides the caret while the page doesn't have the focus. Without a display, every page believes that it has
 * the focus, and the blinking caret would cause constant screenshots.
 */
export function focus(hasFocus: boolean): void {
  const others = document.adoptedStyleSheets.filter((sheet) => sheet !== resting);
  document.adoptedStyleSheets = hasFocus ? others : [...others, resting];
}
