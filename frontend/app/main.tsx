import { createRoot } from 'react-dom/client';

const root = document.getElementById('root');
if (root) createRoot(root).render(<p>스튜디오를 준비하고 있어요.</p>);
