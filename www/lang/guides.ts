import { buildSettings } from '../start/settings.ts';

/**
 * The links to the user guides in one language. `folder` names its online help ("da_DK"); the quick reference
 * has a folder and a file ending of its own.
 */
export function guideLinks(folder: string, quick: { folder: string; ending: string }) {
  const { guides } = buildSettings;
  const help = (edition: string, version = '{0}.{1}') =>
    `${guides}${edition}/${version}/${folder}/index.html`;
  return {
    DocumentationDesktop: `${guides}UG/${quick.folder}/Dravix/Dravix%208.1/Dravix_Client_QRG_PC_MAC_WEB_8.1_${quick.ending}.pdf`,
    DocumentationMac: help('mac'),
    DocumentationMobile: help('mobile'),
    DocumentationSfB: help('sfb', '9.2'),
    DocumentationWeb: help('web'),
    DocumentationWindows: help('windows'),
  };
}
