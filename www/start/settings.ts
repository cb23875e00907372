/**
 * What whoever builds the app may set. The passphrase and the hash prefix keep their values as long as
 * files and logs of earlier installations are to be read and compared.
 */
export const buildSettings = {
  /** Seals the settings file, the tenant switch and the cloud store. */
  settingsPassphrase: 'Wq3ZtRv8Nc2HyJx6Fm9KdPs4Gu7LbTa5',
  /** Mixed into the hash that stands in a log in a secret's place. */
  logHashPrefix: 'PernodWaxhUq',
  /** Where desktop clients look for a newer version of themselves. Ends in "/". */
  cloudServerUri: 'https://downloads.dravix.example/desktop/',
};

export type BuildSettings = typeof buildSettings;
