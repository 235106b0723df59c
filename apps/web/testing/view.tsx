import '../src/ui/styles.css';

export { show } from '../../../tests/view.tsx';
