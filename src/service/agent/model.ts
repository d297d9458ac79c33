/** What the model catalogue offers and every run names. */
export const LOCAL_MODEL = 'local-agent';

/** The local agent thinks no harder on request. */
export const LOCAL_EFFORT = 'auto';
