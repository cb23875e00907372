import { isDesktopHost } from '../../../core/bridge/shell.ts';
import { build } from '../../../core/build.ts';
import { send } from '../../../core/bus.ts';
import { setClass } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { LOG } from '../../../core/log.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { setMenuVisiblity } from '../../../core/view/menu-visibility.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { DAVAVA } from '../../../meet/channels/index.ts';
import { isTelephonyOnlyMode } from '../../../server/user/rights.ts';
import { PSP } from '../../../softphone/index.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';
import { PSP_PLUGIN } from '../../../softphone/native/plugin.ts';

const LAYER = 'views';

type Place = [x: number, y: number, width: number, height: number];

const plugin = () => PSP_PLUGIN.name();

/** The native layer in which the softphone draws a call's video: over the band between the list and the buttons. */
export class VideoLayer {
  exists = false;
  isVisible = false;
  /** Whether the picture fills the call's whole screen. */
  isFullScreen = false;
  private place: Place = [0, 0, kivo.v.w, kivo.v.w];
  private readonly screen: HTMLElement;
  private readonly band: HTMLElement;

  constructor(screen: HTMLElement, band: HTMLElement, signal: AbortSignal) {
    this.screen = screen;
    this.band = band;
    const observer = new ResizeObserver(() => this.resize());
    observer.observe(band);
    signal.addEventListener('abort', () => observer.disconnect());
  }

  /** Makes the layer. It lasts as long as the call, hidden until there is something to see. */
  create(): void {
    if (this.exists || !PSP.isVideoSupported() || isTelephonyOnlyMode()) return;
    this.exists = true;
    // The desktop host has no native layers: a coloured box stands where the picture would be.
    if (isDesktopHost()) setClass(this.band, 'video-placeholder', true);
    else kivo.addPluginUI(plugin(), LAYER, ...this.measure(), build.canOverlayUi ? layersBelow() : undefined);
    kivo.showPluginUI(plugin(), LAYER, false);
    kivo.logCheckpoint(alt.checkpoint.PSPVideoShowing);
    this.placeSelfView();
  }

  resize(): void {
    if (!this.exists || kivo.softKeyboardShowing()) return;
    setClass(this.screen, 'video-full-screen', this.isFullScreen);
    kivo.resizePluginUI(plugin(), LAYER, ...this.measure());
    this.placeSelfView();
  }

  show(isWanted: boolean): void {
    const isVisible = this.exists && isWanted;
    if (isVisible === this.isVisible) return;
    LOG.d('InCall', `The video layer is ${isVisible ? 'shown' : 'hidden'}`);
    this.announce(isVisible);
    this.resize();
    kivo.showPluginUI(plugin(), LAYER, isVisible);
  }

  remove(): void {
    if (!this.exists) return;
    this.exists = this.isFullScreen = false;
    kivo.removePluginUI(plugin(), LAYER);
    this.announce(false);
  }

  private announce(showing: boolean): void {
    this.isVisible = kivo.app.state.pspVideoShowing = showing;
    setClass(this.screen, 'video-showing', showing);
    if (!METRICS.STATIC_LAYOUT) setMenuVisiblity(!showing);
    send('pspVideoShowing', { showing });
  }

  /** Where the picture belongs now; while the screen is hidden, its last place. */
  private measure(): Place {
    if (this.screen.offsetWidth === 0) return this.place;
    const { x, y, width, height } = (this.isFullScreen ? this.screen : this.band).getBoundingClientRect();
    if (width === 0 || height === 0) LOG.w('PSPCall', `The video has no room: ${width} x ${height}`);
    return (this.place = [x, y, width, height]);
  }

  private placeSelfView(): void {
    const [, , width, height] = this.place;
    if (build.canOverlayUi && width && height) PSP_PLUGIN.setSelfVideo(-1, 0, 0, -1);
  }
}

/** How many native layers the call lies over: channels and meetings have some, too. */
function layersBelow(): number {
  const isInMeeting = MEET_MODEL.isActiveMeet() && MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET;
  return DAVAVA.getOpenChannels().size + (isInMeeting ? 1 : 0);
}
