import { createContext } from 'react';

/** Whether the tab of the surrounding chat is visible. */
export const ChatInFront = createContext(true);
