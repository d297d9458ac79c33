/** How shortcut hints begin, such as "⌘" before a letter. */
export function shortcutModifierLabel(): string {
  return dolva.platform === 'darwin' ? '⌘' : 'Ctrl+';
}
