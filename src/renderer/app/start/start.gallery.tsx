import { StartPageView } from './StartPageView';

const HOME = '/home/ada';
const NAMES = [
  'Villa Lund',
  'Haus am See',
  'Library Oslo',
  'Site photos',
  'Harbour bath',
  'School, phase 2',
  'Old barn',
];

const recents = NAMES.map((name, at) => ({
  name,
  path:
    at % 3 === 2 ? `/mnt/office/projects/2025/competitions and studies/${name}` : `${HOME}/Projects/${name}`,
  lastOpenedAt: new Date(Date.now() - at ** 3 * 3_600_000).toISOString(),
  missing: at === 3,
}));

const elsewhere = ['Harbour House', 'Mill, north wing'].map((name) => ({
  id: name,
  name,
  role: 'member',
  updated_at: '',
}));

const nothing = () => undefined;
const actions = {
  homeDir: HOME,
  onOpenProject: nothing,
  onCreateProject: nothing,
  onOpenRecent: nothing,
  onRemoveRecent: nothing,
  onLocateRecent: nothing,
  onChooseFolder: nothing,
};

export default {
  'With recent projects': () => <StartPageView recents={recents} elsewhere={[]} {...actions} />,
  'The first time': () => <StartPageView recents={[]} elsewhere={elsewhere} {...actions} />,
};
