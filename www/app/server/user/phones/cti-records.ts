/** A phone as the call server knows it. */
export interface CtiDevice {
  /** Usually a name followed by the number in parentheses. */
  label: string;
  deviceId: string;
  deviceType?: 'SoftPhone' | 'DeskPhone' | 'RemoteExtension' | (string & {});

  // The client's own additions
  /** The id of its destination entry. */
  id?: number | string;
  number?: string;
  displayLabel?: string;
  /** For a remote extension: the number of the device that stands for all of them. */
  destinationNumber?: string;
}

/** The name that the user has given a device. */
export interface CtiDeviceLabel {
  customLabel: string;
  deviceId: string;
  /** The device's name before the user first changed it. */
  oldLabel?: string;
  /** The number, if the device is a remote extension: all of those have the same device id. */
  remoteExtension?: string;
}

/** What the one-number service tells besides the devices. A text is empty when there is no value. */
export interface TerminalData {
  /** The device that rings. */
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
