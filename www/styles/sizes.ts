/** Pixel sizes that both the stylesheet and the screens' own calculations use. */
export const sizes = {
  headerH: 63,
  /** Of the desktop's bar and headers. */
  topBarH: 56,
  headerIconSize: 24,
  statusBarH: 20,
  inCallBannerH: 44,
  contactElementHeight: 65,
  /** With a mouse, rows may stand closer. */
  desktopElementHeight: 56,
  popupListItemH: 44,
  contextMenuItemH: 40,
  quickLaunchBtnH: 48,
  quickLaunchBtnSpacing: 8,
  swipeActionWidth: 88,
  grippyHeight: 43,
  grippyBottom: 0,
  searchAllVerticalPadding: 16,
  searchAllBottomPadding: 16,
  /** The variants of devices whose screen has a notch. */
  XgrippyBottom: 20,
  XstatusBarH: 44,
  XinCallBannerH: 64,
};
