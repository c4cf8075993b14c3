import '#ui/styles.ts'
import { lazy, StrictMode, Suspense } from 'react'
import { createRoot } from 'react-dom/client'

import { LaunchScreen } from './frame/start/LaunchScreen.tsx'

// Whatever a screen or a library writes there could hold something about clients.
Object.assign(console, Object.fromEntries(['log', 'info', 'warn', 'error', 'debug'].map((name) => [name, () => {}])))

const root = document.getElementById('root')
if (!root) throw new Error('Missing root element')

// The first frame needs neither the component framework nor the screens, which load behind it.
const Screens = lazy(async () => ({ default: (await import('./frame/Screens.tsx')).Screens }))

createRoot(root).render(
  <StrictMode>
    <Suspense fallback={<LaunchScreen />}>
      <Screens />
    </Suspense>
  </StrictMode>,
)
