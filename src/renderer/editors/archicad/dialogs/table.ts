import type { EditorDialog } from '../editorTypes';
import { Confirmation } from './Confirmation';

/** All that can open over the editor. */
export const DIALOGS: readonly EditorDialog[] = [{ id: 'confirm', Component: Confirmation }];
