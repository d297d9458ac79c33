import { answerRequests } from '../../../../workers/answerRequests';
import { searchFiles } from './searchFiles';

const searchCalls = { search: searchFiles };
export type SearchCalls = typeof searchCalls;

answerRequests(searchCalls);
