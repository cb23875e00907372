/**
 * The schemes that may be opened: web pages, mails, calls and the app's companions. Any other could act in the
 * app's name.
 */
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
