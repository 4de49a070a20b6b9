import { ensureBrowser } from '../../scripts/browser'
import { buildWhatChanged } from '../../scripts/build'

/** Journeys run against the built page, so that they see what operators get. */
export default function setup() {
  ensureBrowser()
  buildWhatChanged()
}
