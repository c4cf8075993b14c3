import '#ui/styles.ts'
import { readAppearance } from '#ui/theme/appearance.ts'

const root = document.getElementById('root')
if (!root) throw new Error('Missing root element')

// Whatever a screen or a library writes there could hold something about clients.
Object.assign(console, Object.fromEntries(['log', 'info', 'warn', 'error', 'debug'].map((name) => [name, () => {}])))

const appearance = readAppearance()
if (appearance !== 'system') document.documentElement.dataset.theme = appearance

// Asked while the screens still load; the first check hears of a failure.
const firstSession = window.kivo.auth.getSession()
firstSession.catch(() => {})

// The page shows the launch screen by itself. Only once that is painted come the framework and the screens; a hidden
// window paints nothing, and its calls must ring all the same.
const painted = new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
const late = new Promise((resolve) => setTimeout(resolve, 50))
void Promise.race([painted, late])
  .then(() => import('./frame/showScreens.tsx'))
  .then(({ showScreens }) => showScreens(root, firstSession))
