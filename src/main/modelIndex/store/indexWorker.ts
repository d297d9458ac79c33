import { answerRequests } from '../../workers/answerRequests';
import { openIndexFiles } from './indexFiles';

answerRequests(openIndexFiles());
