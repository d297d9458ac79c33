/** For what is asked of a page that may go at any moment; then it no longer matters. */
export const ignored = () => {};
