const paths = [
  ['Mac', '/dravix/networkhelper/mac/network-helper-latest.pkg'],
  ['Win', '/dravix/networkhelper/windows/network-helper-latest.msi'],
] as const;

/** The address of the network helper's installer on the download server. There is one for these two platforms only. */
export function installerUrl(server: string, platform = navigator.platform): string | undefined {
  const [, path] = paths.find(([name]) => platform.includes(name)) ?? [];
  return path && new URL(path, server).href;
}
