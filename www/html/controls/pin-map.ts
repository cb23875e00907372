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
  onTap(position: Position): void;
  onPinTap(position: Position): void;
}

/** A map with one pin. */
export class PinMap {
  private readonly map: OlMap;
  private readonly pin = new Overlay({ positioning: 'bottom-center' });
  private readonly onPinTap: PinMapOptions['onPinTap'];
  private position: Position | undefined;

  constructor(target: HTMLElement, { tiles, zoomIn, zoomOut, onTap, onPinTap }: PinMapOptions) {
    this.onPinTap = onPinTap;
    this.map = new OlMap({
      target,
      layers: tiles ? [new TileLayer({ source: new XYZ({ url: tiles, maxZoom: MOST_ZOOM }) })] : [],
      controls: [new Zoom({ zoomInTipLabel: zoomIn, zoomOutTipLabel: zoomOut })],
      interactions: interactions(),
      overlays: [this.pin],
      view: new View({ enableRotation: false, constrainResolution: true, maxZoom: MOST_ZOOM }),
    });
    this.map.on('singleclick', ({ coordinate }) => {
      const [lng, lat] = toLonLat(coordinate);
      onTap({ lat: lat!, lng: lng! });
    });
  }

  /** A new element each time, so that it drops. */
  setPin(position: Position): void {
    const element = Object.assign(document.createElement('div'), { className: 'map-pin' });
    element.addEventListener('click', () => this.onPinTap(position));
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
    view.setZoom(FIRST_ZOOM);
  }

  resize(): void {
    this.map.updateSize();
  }
}
