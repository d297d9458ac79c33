import './styles.css';
import { createRoot } from 'react-dom/client';

const root = document.getElementById('root');
if (root) createRoot(root).render(<h1 className="p-8 text-2xl">Dolva</h1>);
