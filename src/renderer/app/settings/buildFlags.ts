/** Parses a boolean build setting. Returns `unset` if the text is missing or unknown. */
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

/** Whether each run shows its cost and tokens. */
export const showRunCostFlag = parseBoolFlag(import.meta.env.VITE_SHOW_RUN_COST ?? 'false', true);

/** Whether all tool steps with details can be expanded. */
export const showToolDetailsFlag = parseBoolFlag(import.meta.env.VITE_SHOW_TOOL_DETAILS ?? 'false', true);
