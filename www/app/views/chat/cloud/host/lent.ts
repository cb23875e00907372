import { Ferrun } from '../../../../cloud/index.ts';
import { build } from '../../../../core/build.ts';
import { Locale } from '../../../../core/locale.ts';
import { format, nullFunc } from '../../../../core/namespace.ts';
import { slots } from '../../../../core/slots.ts';
import { convertBase64StringToBinary } from '../../../../core/text/bytes.ts';
import { LOCATIONS } from '../../../../presence/places/index.ts';
import { showToast } from '../../../../widgets/dialogs/ok-dialogs.ts';
import type { FileRequest } from './elements.ts';
import { safeFileName } from './links.ts';
import { zamPlugin } from '../../../../device/plugin/native.ts';

// What a shell's web view can't do by itself, its native part does for the elements.

export function lentDownload(): object {
  return build.osx || build.ios || build.android ? { downloadAttachmentOverride: download } : {};
}

export function lentFunctions(): object {
  return {
    ...lentDownload(),
    ...((build.osx || build.ios) && { recordStartOverride: startRecording, recordEndOverride: endRecording }),
    ...(build.osx && { fullScreenPdfOverride: previewPdf }),
  };
}

async function download({ conversationId, attachmentId, name }: FileRequest): Promise<void> {
  const { S } = Locale;
  const file = safeFileName(name, 'attachment');
  try {
    const data = await Ferrun.downloadAttachment(conversationId, attachmentId);
    const hasTold: unknown = await slots.PLATFORM_PLUGIN!.saveFile(data, file);
    if (!hasTold) showToast(format(S.AutoDownloadFinishedText, file), S.AutoDownloadFinishedTitle);
  } catch (reason) {
    const closed =
      (reason === 'notPermitted' && S.DownloadsFolder) ||
      (reason === 'photosPermissionNotGranted' && S.SelectPhoto);
    if (closed) showToast(format(S.GivePermissionInSettings, closed), S.DownloadFailed);
    else showToast(S.DownloadFailed, S.AutoDownloadFinishedTitle);
  }
}

function startRecording(onLevel?: (level: number) => void): unknown {
  return slots.PLATFORM_PLUGIN?.startRecording(({ type, value }: { type: string; value: number }) => {
    if (type === 'audioLevel') onLevel?.(value);
  });
}

function endRecording(take?: (recording: Blob) => void): unknown {
  return slots.PLATFORM_PLUGIN?.stopRecording(({ value }: { value?: string }) => {
    if (value) take?.(new Blob([convertBase64StringToBinary(value)], { type: 'audio/wav' }));
  });
}

async function previewPdf({ conversationId, attachmentId, name }: FileRequest): Promise<void> {
  if (!name) return slots.OSX_PLUGIN?.previewPdf?.(null, attachmentId);
  const data = await Ferrun.downloadAttachment(conversationId, attachmentId).catch(nullFunc);
  if (data) slots.OSX_PLUGIN?.previewPdf?.(data, safeFileName(name, 'attachment.pdf'));
}

/**
 * Keeps a location from being shared on Android while that is switched off there. At once, as the element looks whether
 * its event is cancelled when this returns.
 */
export function checkLocationSharing(sharing: Event): void {
  const { S } = Locale;
  if (!isLocationEnabled()) {
    sharing.preventDefault();
    showToast(S.EnableLocationServices, S.LocationServices);
    LOCATIONS.setLocationServiceWereDisabled();
  } else if (LOCATIONS.getLocationServicesWereDisabled()) {
    sharing.preventDefault();
    showToast(S.PleaseRestartTheApplicationLocation, S.LocationServices);
  } else {
    void slots.PLATFORM_PLUGIN?.requestLocationPermissions().then((isGranted) => {
      if (!isGranted) showToast(format(S.GivePermissionInSettings, S.Locations), S.PermissionRequired);
    });
  }
}

function isLocationEnabled(): boolean {
  try {
    return zamPlugin().isLocationEnabled();
  } catch {
    return false;
  }
}
