/** Factor for all timeouts of tests. Programs are several times slower under Wine. */
export const SLOWDOWN = process.env.DOLVA_UNDER_WINE === '1' ? 4 : 1;
