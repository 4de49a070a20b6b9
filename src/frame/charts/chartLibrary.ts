/** The chart library with the parts that this page draws. Import it only through `useChart`, which loads it late. */
import 'chartjs-adapter-date-fns'
import {
  ArcElement,
  Chart,
  DoughnutController,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  TimeScale,
  Tooltip,
} from 'chart.js'
import zoom from 'chartjs-plugin-zoom'

Chart.register(
  ArcElement,
  DoughnutController,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  TimeScale,
  Tooltip,
  zoom,
)

export { Chart }
