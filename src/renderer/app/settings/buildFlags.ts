/** A switch given as text when the app is built. */
function parseBoolFlag(text: string | null | undefined, unset: boolean): boolean {
  switch (text?.trim().toLowerCase()) {
    case '0':
    case 'false':
    case 'no':
    case 'off':
      return false;
    case '1':
    case 'true':
    case 'yes':
    case 'on':
      return true;
    default:
      return unset;
  }
}

/** Each run row tells its cost and tokens. */
export const showRunCostFlag = parseBoolFlag(import.meta.env.VITE_SHOW_RUN_COST ?? 'false', true);

/** Every tool step that has something to show can be opened. */
export const showToolDetailsFlag = parseBoolFlag(import.meta.env.VITE_SHOW_TOOL_DETAILS ?? 'false', true);
