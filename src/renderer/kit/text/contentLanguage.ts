/**
 * Attributes of elements that show what people, their files or the agent have written. Unlike the app's own
 * English, such a text may be in any language, and run from right to left.
 */
export const contentLanguage = { dir: 'auto', lang: navigator.language } as const;
