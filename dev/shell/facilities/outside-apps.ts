import { provide, type Facility } from '../shell.ts';

/** What a desktop's shell opens in windows of its own. */
export const outsideApps: Facility = {
  name: 'Other apps',
  platforms: ['osx', 'win10'],
  install() {
    // The app makes its namespace itself.
    addEventListener('load', () => provide('kivo', { externalAppOrUrl }));
  },
};

/** No app is installed here: the web address stands in for it. */
function externalAppOrUrl(address: string | null): void {
  if (address) open(address, '_blank', 'noopener');
}
