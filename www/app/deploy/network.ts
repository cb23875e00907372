import { kivo } from '../core/kivo.ts';
import { askView } from './view-state.ts';

/** Tells the person when there is no network; else the step goes on. */
export function checkNetworkThen(goOn: () => void): void {
  kivo.getNetworkStatus((status) =>
    setTimeout(() => (status === 0 ? askView({ message: 'showErrorPage' }) : goOn()), 0),
  );
}
