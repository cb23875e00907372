import FullScreen from 'ol/control/FullScreen.js';
import Zoom from 'ol/control/Zoom.js';
import { defaults as interactions } from 'ol/interaction/defaults.js';
import TileLayer from 'ol/layer/Tile.js';
import OlMap from 'ol/Map.js';
import Overlay from 'ol/Overlay.js';
import { fromLonLat, toLonLat } from 'ol/proj.js';
import XYZ from 'ol/source/XYZ.js';
import View from 'ol/View.js';
import type { Position } from '../../app/presence/places/geofences.ts';

const FIRST_ZOOM = 8;
const MOST_ZOOM = 18;
/** In ms. */
const PANNING = 300;

export interface PinMapOptions {
  /** With {z}, {x} and {y}. Without it the map is blank, and the pin still works. */
  tiles: string;
  zoomIn: string;
  zoomOut: string;
  /** The level at which the first place shows. */
  zoom?: number;
  /** Gives it a button of that name. */
  fullScreen?: string;
  /** Among other things that scroll: wheel and fingers move the map only once it has been pressed. */
  isInList?: boolean;
  onTap?(position: Position): void;
  onPinTap?(position: Position): void;
  onFirstTile?(): void;
}

/** A map with one pin. */
export class PinMap {
  private readonly map: OlMap;
  private readonly pin = new Overlay({ positioning: 'bottom-center' });
  private readonly options: PinMapOptions;
  private position: Position | undefined;

  constructor(target: HTMLElement, options: PinMapOptions) {
    const { tiles, zoomIn, zoomOut, fullScreen, isInList = false, onTap, onFirstTile } = options;
    const source = tiles ? new XYZ({ url: tiles, maxZoom: MOST_ZOOM }) : undefined;
    this.options = options;
    this.map = new OlMap({
      target,
      layers: source ? [new TileLayer({ source })] : [],
      controls: [new Zoom({ zoomInTipLabel: zoomIn, zoomOutTipLabel: zoomOut })],
      interactions: interactions({ onFocusOnly: isInList }),
      overlays: [this.pin],
      view: new View({ enableRotation: false, constrainResolution: true, maxZoom: MOST_ZOOM }),
    });
    if (fullScreen) {
      // Few fonts have the library's own sign.
      const label = Object.assign(document.createElement('span'), { className: 'map-corners' });
      this.map.addControl(new FullScreen({ label, tipLabel: fullScreen }));
    }
    source?.once('tileloadend', () => onFirstTile?.());
    this.map.on('singleclick', ({ coordinate }) => {
      const [lng, lat] = toLonLat(coordinate);
      onTap?.({ lat: lat!, lng: lng! });
    });
  }

  /** A new element each time, so that it drops. */
  setPin(position: Position): void {
    const element = Object.assign(document.createElement('div'), { className: 'map-pin' });
    element.addEventListener('click', () => this.options.onPinTap?.(position));
    this.position = position;
    this.pin.setElement(element);
    this.pin.setPosition(fromLonLat([position.lng, position.lat]));
    this.panTo(position);
  }

  panTo(position = this.position): void {
    if (!position) return;
    const view = this.map.getView();
    const center = fromLonLat([position.lng, position.lat]);
    if (view.getCenter()) return view.animate({ center, duration: PANNING });
    view.setCenter(center);
    view.setZoom(this.options.zoom ?? FIRST_ZOOM);
  }

  resize(): void {
    this.map.updateSize();
  }
}
