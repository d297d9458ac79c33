/**
 * Factor for the timeouts of tests, which are written for a quick machine. A longer timeout costs nothing where
 * the wait succeeds.
 */
export const SLOWDOWN = process.env.DOLVA_UNDER_WINE === '1' ? 4 : 3;
