import type {
  CaptureRequest,
  PrepareOptions,
  PrepareResult,
  RenderToSave,
  SavedPicture,
} from '../../shared/records/models';

export type PrepareProgressListener = (message: string, hint?: string) => void;

/** Makes files that the pages' 3D views can load, and keeps the pictures taken there. */
export interface ModelPreparationServices {
  prepareModelForViewer(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions,
  ): Promise<PrepareResult>;
  cancelModelPrepare(path: string): void;
  /** An Archicad project was changed, though its file was not: the next request exports it anew. */
  markModelStale(path: string): void;
  saveModelCapture(capture: CaptureRequest): Promise<SavedPicture>;
  saveModelRender(render: RenderToSave): Promise<SavedPicture>;
}
