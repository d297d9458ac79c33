import { AuthStore } from '../../../app/auth/AuthStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { ChatSidebar } from '../panel/ChatSidebar';
import { showChat } from './sampleChats';

const PROJECT = 'lindenhof';
const chat = (id: string, name: string) => ({
  id,
  name,
  updated_at: '2024-11-08T09:00:00Z',
  commands: [],
  model: null,
  reasoning_effort: null,
});

AuthStore.setState({
  user: { id: 'u1', email: 'mara@example.com', full_name: 'Mara Lindqvist', avatar_url: null },
});
showChat('areas', [{ asked: 'Add up the areas of the ground floor.', answer: '812.4 m² in 31 rooms.' }]);
showChat('windows', [{ asked: 'List the windows.', run: { status: 'running', steps: [] } }]);
ProjectsStore.setState({
  chatsByProject: { [PROJECT]: [chat('areas', 'Areas of the ground floor'), chat('windows', 'Window list')] },
});
ProjectsStore.getState().restoreChatTabs(PROJECT, ['areas', 'windows'], null);

export default {
  'The panel with its tabs': () => (
    <div className="h-170 w-105 overflow-hidden rounded-xl border border-line bg-surface">
      <ChatSidebar projectId={PROJECT} />
    </div>
  ),
  'Before the folder is linked': () => (
    <div className="h-60 w-105 overflow-hidden rounded-xl border border-line bg-surface">
      <ChatSidebar projectId={null} onRetryBind={() => undefined} />
    </div>
  ),
};
