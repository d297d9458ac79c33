import { answerRequests } from '../../workers/answerRequests';
import { readRhinoFile } from './readRhinoFile';

const rhinoCalls = {
  read: (path: string, glbPath: string | null) =>
    readRhinoFile(path, glbPath, (progress) => process.send?.({ progress })),
};
export type RhinoReaderCalls = typeof rhinoCalls;

answerRequests(rhinoCalls);
