/*
 * Starts the gallery page: it sets up focus handling, then renders Gallery inside the theme
 * provider.
 */
import { createRoot } from 'react-dom/client'

import { keepFocus } from '#ui/keepFocus.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { Gallery } from './Gallery.tsx'

keepFocus()
const root = document.getElementById('root')
// getElementById returns null when the page has no such element, and then nothing is rendered.
if (root)
  createRoot(root).render(
    <KivoThemeProvider>
      <Gallery />
    </KivoThemeProvider>,
  )
