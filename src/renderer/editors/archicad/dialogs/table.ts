import type { EditorDialog } from '../editorTypes';
import { ConfirmDialog } from './ConfirmDialog';

/** All that can open over the editor. */
export const DIALOGS: readonly EditorDialog[] = [{ id: 'confirm', Component: ConfirmDialog }];
