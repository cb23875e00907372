/** Web pages, mails, calls and the app's companions. Any other scheme could do things in the app's name. */
export const outsideSchemes = [
  'http:',
  'https:',
  'mailto:',
  'tel:',
  'dravix:',
  'pellicapp:',
  'sarvo:',
  'rcapp:',
  'vorlund.nwh:',
];
