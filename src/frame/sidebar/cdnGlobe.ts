/** Loaded when the globe is opened: the renderer is larger than the rest of the page. */
import Globe from 'globe.gl'
import { MeshBasicMaterial } from 'three'
import { COUNTRIES } from './countries'
import { healthColour, type CdnCountry } from './systemStatus'

/**
 * The last two digits are the alpha, so caps and sides of the countries are invisible and only
 * their borders show.
 */
const CLEAR = '#00000000'

interface Point {
  lat: number
  lng: number
  country: CdnCountry
}

export interface CdnGlobe {
  draw(countries: readonly CdnCountry[]): void
  destroy(): void
}

interface Options {
  bordersUrl: string
  onReady: () => void
  onSelect: (country: CdnCountry) => void
}

/** Throws where the browser can't draw in three dimensions. */
export function createCdnGlobe(container: HTMLElement, { bordersUrl, onReady, onSelect }: Options): CdnGlobe {
  const globe = new Globe(container, {
    rendererConfig: { antialias: false, alpha: false, powerPreference: 'default' },
  })
  globe
    .width(container.clientWidth)
    .height(container.clientHeight)
    .backgroundColor('#000000')
    .showAtmosphere(false)
    .showGraticules(false)
    .pointOfView({ lat: 50, lng: 10, altitude: 2.5 })
    .enablePointerInteraction(true)
    .polygonCapColor(() => CLEAR)
    .polygonSideColor(() => CLEAR)
    .polygonStrokeColor(() => '#404040')
    .polygonAltitude(0.001)
    .pointsData([])
    .pointColor(point => healthColour((point as Point).country))
    .pointAltitude(0.05)
    .pointRadius(1)
    .pointResolution(8)
    .pointLabel(point => describeCountry((point as Point).country))
    .onPointClick(point => onSelect((point as Point).country))
    .globeMaterial(new MeshBasicMaterial({ color: '#000000' }))
    .onGlobeReady(onReady)
  // Caps the pixels to be drawn on dense screens: a ratio of 2 is drawn at 1.5, while 1 stays 1.
  globe.renderer().setPixelRatio(Math.min(devicePixelRatio, 1.5))

  // destroy doesn't abort the request for the borders, so a late answer must find out here that
  // the globe is gone and leave it alone.
  let isGone = false
  loadBorders(bordersUrl).then(
    features => isGone || globe.polygonsData(features),
    cause => {
      // Borders are decoration: without them the globe still works, and a grid of degrees gives
      // the eye something to hold on to.
      console.warn('Could not load country borders:', cause)
      if (!isGone) globe.showGraticules(true)
    },
  )

  return {
    draw(countries) {
      // A country without an entry in COUNTRIES has no place on the globe and is left out, rather
      // than drawn at a wrong one.
      const points = countries.flatMap((country): Point[] => {
        const place = COUNTRIES[country.country_code]
        return place ? [{ lat: place.latitude, lng: place.longitude, country }] : []
      })
      globe.pointsData(points)
    },
    destroy() {
      // Set first, so that borders arriving later are ignored; then the renderer is ended and its
      // leftovers are taken out of the container.
      isGone = true
      globe._destructor()
      container.replaceChildren()
    },
  }
}

async function loadBorders(url: string): Promise<object[]> {
  const answer = await fetch(url)
  // fetch also resolves for answers such as 404, so these are turned into a failure here, as is a
  // file without features. Both end in the grid.
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
  const { features } = (await answer.json()) as { features?: object[] }
  if (!Array.isArray(features) || !features.length) throw new Error('The file holds no countries')
  return features
}

/** An element, so that nothing in the document is taken for markup. */
function describeCountry({ country_code, healthy, total, average_load, unhealthy }: CdnCountry) {
  const label = document.createElement('div')
  label.className = 'tip'
  const name = document.createElement('b')
  name.textContent = COUNTRIES[country_code]?.name ?? country_code
  // With 3 of 4 servers healthy, a load of 12.34 and 1 unhealthy, the lines read "Servers: 3/4",
  // "Load: 12.3%" and "Status: 1 Issues".
  const lines = [
    `Servers: ${healthy}/${total}`,
    `Load: ${average_load.toFixed(1)}%`,
    `Status: ${unhealthy === 0 ? 'Operational' : `${unhealthy} Issues`}`,
  ].map(text => {
    const line = document.createElement('div')
    line.textContent = text
    return line
  })
  label.append(name, ...lines)
  return label
}
