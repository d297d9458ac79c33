import type { ToolWords } from '../../../../shared/records/tools';
import { AppInfoStore } from '../../../app/info/AppInfoStore';

const modes = [
  { id: 'design', label: 'Design', description: 'Works in your models and drawings', default: true },
  { id: 'review', label: 'Review', description: 'Checks and reports, and changes nothing' },
].map((mode) => ({ ...mode, reasoning_efforts: [] }));

const item = (id: string, title: string, icon: string, description: string) => ({
  id,
  title,
  icon,
  description,
});

// The gallery has no core or service that could provide this.
AppInfoStore.setState({
  tools: new Map(
    Object.entries<ToolWords>({
      list_dir: { category: 'files', phrase: ['Listing', 'Listed'], about: ['path'] },
      read_file: { category: 'files', phrase: ['Read', 'Read'], about: ['file'] },
      search_files: { category: 'files', phrase: ['Searching files', 'Searched files'], about: ['search'] },
      view_image: { category: 'image', phrase: ['Viewing', 'Viewed'], about: ['quotedFile'] },
      look_at_model: { category: 'model', phrase: ['Looking at', 'Looked at'], about: ['quotedFile'] },
      open_in_app: { category: 'computer', phrase: ['Opening in app', 'Opened in app'] },
    }),
  ),
  models: { models: [], modes, default_reasoning_effort: 'high' },
  commands: {
    categories: [
      {
        id: 'drawings',
        title: 'Drawings',
        items: [
          item(
            'door-schedule',
            'Door schedule',
            'ListChecks',
            'Lists every door with its size and fire rating',
          ),
          item('compare-plans', 'Compare plans', 'GitCompareArrows', 'Marks what changed between two issues'),
          item('dimension-check', 'Dimension check', 'Ruler', 'Finds dimensions that do not add up'),
        ],
      },
      {
        id: 'pictures',
        title: 'Pictures',
        items: [item('sun-study', 'Sun study', 'Sun', 'Shadows over a day in the year, as a film')],
      },
    ],
  },
});
