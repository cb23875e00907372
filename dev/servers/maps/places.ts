type Row = [label: string, lat: number, lng: number];

const cities: Row[] = [
  ['Berlin, Germany', 52.52, 13.405],
  ['Hamburg, Germany', 53.551, 9.994],
  ['Munich, Germany', 48.137, 11.575],
  ['Cologne, Germany', 50.938, 6.96],
  ['Frankfurt, Germany', 50.111, 8.682],
  ['Leipzig, Germany', 51.34, 12.375],
  ['Dresden, Germany', 51.05, 13.738],
  ['Potsdam, Germany', 52.391, 13.065],
  ['Magdeburg, Germany', 52.121, 11.628],
  ['London, United Kingdom', 51.507, -0.128],
  ['Manchester, United Kingdom', 53.481, -2.243],
  ['Lisbon, Portugal', 38.722, -9.139],
  ['Madrid, Spain', 40.417, -3.704],
  ['Paris, France', 48.857, 2.352],
  ['Lyon, France', 45.764, 4.836],
  ['Amsterdam, Netherlands', 52.368, 4.904],
  ['Copenhagen, Denmark', 55.676, 12.568],
  ['Gothenburg, Sweden', 57.709, 11.975],
  ['Stockholm, Sweden', 59.329, 18.069],
  ['Prague, Czechia', 50.076, 14.438],
  ['Vienna, Austria', 48.208, 16.374],
  ['Warsaw, Poland', 52.23, 21.012],
  ['Szczecin, Poland', 53.429, 14.553],
  ['Rome, Italy', 41.903, 12.496],
  ['New York, United States', 40.713, -74.006],
  ['San Francisco, United States', 37.775, -122.419],
  ['Montreal, Canada', 45.502, -73.567],
  ['Quebec, Canada', 46.813, -71.208],
  ['São Paulo, Brazil', -23.551, -46.633],
  ['Cape Town, South Africa', -33.925, 18.424],
  ['Mumbai, India', 19.076, 72.878],
  ['Tokyo, Japan', 35.676, 139.65],
  ['Sydney, Australia', -33.869, 151.209],
];

const spots: Row[] = [
  ['Brandenburg Gate, Berlin, Germany', 52.5163, 13.3777],
  ['Central Station, Berlin, Germany', 52.5251, 13.3694],
  ['Tempelhof Field, Berlin, Germany', 52.473, 13.4039],
  ['Airport, Berlin, Germany', 52.3667, 13.5033],
  ['Harbour, Hamburg, Germany', 53.5461, 9.9661],
  ['King’s Cross, London, United Kingdom', 51.532, -0.1233],
];

/** All places with a name on the map. */
export const places = [...cities, ...spots].map(([label, lat, lng], index) => ({
  id: `p${index + 1}`,
  label,
  lat,
  lng,
  /** The zoom level from which the name is shown. */
  zoom: index < cities.length ? 5 : 12,
}));

export type Place = (typeof places)[number];
