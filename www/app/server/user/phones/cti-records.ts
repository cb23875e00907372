/** A phone as the call server knows it. */
export interface CtiDevice {
  /** As a rule a name with the number behind it, in parentheses. */
  label: string;
  deviceId: string;
  deviceType?: 'SoftPhone' | 'DeskPhone' | 'RemoteExtension' | (string & {});

  // The client's own additions
  /** The id of its destination entry. */
  id?: number | string;
  number?: string;
  displayLabel?: string;
  /** In a remote extension's record: the number of the device behind all of them. */
  destinationNumber?: string;
}

/** The user's name for a device. */
export interface CtiDeviceLabel {
  customLabel: string;
  deviceId: string;
  /** The device's name before the first of the user's. */
  oldLabel?: string;
  /** A remote extension's number; all of them have one device id. */
  remoteExtension?: string;
}

/** What the one-number service tells besides the devices. Texts are empty when there is none. */
export interface TerminalData {
  /** The device that alerts. */
  activeDevice: string;
  selectedRemoteExtension: string;
  remoteExtensionList: string[] | null;
}

export interface CstaStatus {
  /** Whether several remote extensions may be in use at once. */
  multiplicity: boolean;
  /** Whether numbers are shown in the call server's form. */
  numberConversion: boolean;
}
