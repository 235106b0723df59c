import '../app/styles.css';

export { show } from '../../tests/view.tsx';
