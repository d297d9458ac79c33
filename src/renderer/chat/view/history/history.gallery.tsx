import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { showChat } from '../gallery/sampleChats';
import { ChatHistoryButton } from './ChatHistoryButton';

const PROJECT = 'mill';
const CHATS: readonly (readonly [name: string, hoursAgo: number])[] = [
  ['Compare the fire concept with the door schedule', 0],
  ['New chat', 1],
  ['Areas of the ground floor', 3],
  ['Stairs', 28],
  ['Windows towards the courtyard: frames, glazing and sun protection', 75],
  ['Check the plans of the structural engineer', 400],
];

showChat('mill-0', [{ asked: 'Compare them.', run: { status: 'running', steps: [] } }]);
showChat('mill-2', [{ asked: 'Add them up.', run: { status: 'waiting_user', steps: [] } }]);
ProjectsStore.setState(({ chatsByProject }) => ({
  chatsByProject: {
    ...chatsByProject,
    [PROJECT]: CHATS.map(([name, hours], place) => ({
      id: `mill-${place}`,
      name,
      updated_at: new Date(Date.now() - hours * 3_600_000).toISOString(),
      commands: [],
      model: null,
      reasoning_effort: null,
    })),
  },
}));

export default {
  'The chats of a project': () => (
    <div className="flex w-85 justify-end rounded-lg border border-line bg-surface p-1">
      <ChatHistoryButton projectId={PROJECT} />
    </div>
  ),
};
