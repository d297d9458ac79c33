import { createContext } from 'react';

/** Id of the run that wrote the surrounding text. Null for all other texts. */
export const RunOfText = createContext<string | null>(null);
