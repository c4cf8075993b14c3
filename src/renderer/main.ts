import '#ui/styles.ts'
import { readAppearance } from '#ui/theme/appearance.ts'

import { showEarlyUnlock } from './frame/unlock/earlyUnlock.ts'

const root = document.getElementById('root')
if (!root) throw new Error('Missing root element')

// Anything that a screen or a library logs could contain client data.
Object.assign(console, Object.fromEntries(['log', 'info', 'warn', 'error', 'debug'].map((name) => [name, () => {}])))

const appearance = readAppearance()
if (appearance !== 'system') document.documentElement.dataset.theme = appearance

const needsPassword = Promise.all([window.kivo.auth.isSignedIn(), window.kivo.lineKeys.isUnlocked()]).then(
  ([isSignedIn, isUnlocked]) => isSignedIn && !isUnlocked,
  () => false,
)
// Asks the service while the screens load; the first check handles a failure.
const firstSession = window.kivo.auth.getSession()

// The launch screen and the password's field are plain HTML. The framework and the screens load after they are painted,
// or after a timeout: a hidden window never paints, and its calls must still ring.
const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
const late = new Promise((resolve) => setTimeout(resolve, 100))
const early = needsPassword.then((needed) => {
  if (needed) showEarlyUnlock()
  return painted()
})
/** The early screen has faces of its own, and the next one would begin in a font of the system. */
const loadFonts = () => Promise.allSettled([400, 600, 700].map((weight) => document.fonts.load(`${weight} 1em Inter`)))
void Promise.race([Promise.all([painted(), early]), late])
  .then(() => {
    void loadFonts()
    return import('./frame/showScreens.tsx')
  })
  .then(({ showScreens }) => showScreens(root, firstSession))
