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
  saveModelCapture(capture: CaptureRequest): Promise<SavedPicture>;
  saveModelRender(render: RenderToSave): Promise<SavedPicture>;
}

export function standInModelPreparation(): ModelPreparationServices {
  return {
    prepareModelForViewer: async (path) => ({
      status: 'failed',
      app: 'none',
      path,
      message: "Models can't be prepared for viewing yet.",
    }),
    cancelModelPrepare: () => {},
    saveModelCapture: () => Promise.reject(new Error("Captures can't be saved yet.")),
    saveModelRender: () => Promise.reject(new Error("Renders can't be saved yet.")),
  };
}
