const resting = new CSSStyleSheet();
resting.replaceSync('* { caret-color: transparent !important; caret-animation: manual !important }');

/** Without a display every page has the focus, and its caret would blink on, picture after picture. */
export function focus(hasFocus: boolean): void {
  const others = document.adoptedStyleSheets.filter((sheet) => sheet !== resting);
  document.adoptedStyleSheets = hasFocus ? others : [...others, resting];
}
