/** Error handler for calls to a page that may be closed at any time. Their failure doesn't matter. */
export const ignored = () => {};
