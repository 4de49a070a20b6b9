/**
 * Gives the globe a name and one point for each country it can show. The table is keyed by
 * upper-case code, and a lookup must match it exactly: the United Kingdom is found under GB, not
 * UK. A code that isn't in it yields undefined at run time, although the record's type may not say
 * so. The globe's draw then leaves the country out, and its label would fall back to the bare
 * code. To put another country on the globe, an entry here is enough.
 */
interface Country {
  /**
   * Shown as the heading of the country's label.
   */
  name: string
  /** Of its middle, in degrees. */
  latitude: number
  /**
   * Positive to the east and negative to the west, as latitude is to the north and south:
   * Argentina, at -38.4161 and -63.6167, lies south and west.
   */
  longitude: number
}

/** The countries that have Steam content servers, by their two-letter code. */
export const COUNTRIES: Record<string, Country> = {
  AE: { name: 'United Arab Emirates', latitude: 23.4241, longitude: 53.8478 },
  AR: { name: 'Argentina', latitude: -38.4161, longitude: -63.6167 },
  AT: { name: 'Austria', latitude: 47.5162, longitude: 14.5501 },
  AU: { name: 'Australia', latitude: -25.2744, longitude: 133.7751 },
  BG: { name: 'Bulgaria', latitude: 42.7339, longitude: 25.4858 },
  BR: { name: 'Brazil', latitude: -14.235, longitude: -51.9253 },
  CA: { name: 'Canada', latitude: 56.1304, longitude: -106.3468 },
  CL: { name: 'Chile', latitude: -35.6751, longitude: -71.543 },
  CN: { name: 'China', latitude: 35.8617, longitude: 104.1954 },
  CO: { name: 'Colombia', latitude: 4.5709, longitude: -74.2973 },
  CR: { name: 'Costa Rica', latitude: 9.7489, longitude: -83.7534 },
  CY: { name: 'Cyprus', latitude: 35.1264, longitude: 33.4299 },
  DE: { name: 'Germany', latitude: 51.1657, longitude: 10.4515 },
  ES: { name: 'Spain', latitude: 40.4637, longitude: -3.7492 },
  FI: { name: 'Finland', latitude: 61.9241, longitude: 25.7482 },
  FR: { name: 'France', latitude: 46.6034, longitude: 1.8883 },
  GB: { name: 'United Kingdom', latitude: 55.3781, longitude: -3.436 },
  HK: { name: 'Hong Kong', latitude: 22.3193, longitude: 114.1694 },
  HU: { name: 'Hungary', latitude: 47.1625, longitude: 19.5033 },
  JP: { name: 'Japan', latitude: 36.2048, longitude: 138.2529 },
  KR: { name: 'South Korea', latitude: 35.9078, longitude: 127.7669 },
  KZ: { name: 'Kazakhstan', latitude: 48.0196, longitude: 66.9237 },
  LT: { name: 'Lithuania', latitude: 55.1694, longitude: 23.8813 },
  LV: { name: 'Latvia', latitude: 56.8796, longitude: 24.6032 },
  NL: { name: 'Netherlands', latitude: 52.1326, longitude: 5.2913 },
  NZ: { name: 'New Zealand', latitude: -40.9006, longitude: 174.886 },
  PE: { name: 'Peru', latitude: -9.19, longitude: -75.0152 },
  PL: { name: 'Poland', latitude: 51.9194, longitude: 19.1451 },
  RU: { name: 'Russia', latitude: 61.524, longitude: 105.3188 },
  SE: { name: 'Sweden', latitude: 60.1282, longitude: 18.6435 },
  SG: { name: 'Singapore', latitude: 1.3521, longitude: 103.8198 },
  SK: { name: 'Slovakia', latitude: 48.669, longitude: 19.699 },
  TH: { name: 'Thailand', latitude: 15.87, longitude: 100.9925 },
  TW: { name: 'Taiwan', latitude: 23.6978, longitude: 120.9605 },
  UA: { name: 'Ukraine', latitude: 48.3794, longitude: 31.1656 },
  US: { name: 'United States', latitude: 39.8283, longitude: -98.5795 },
  ZA: { name: 'South Africa', latitude: -30.5595, longitude: 22.9375 },
}
