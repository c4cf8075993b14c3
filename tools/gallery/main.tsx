import { createRoot } from 'react-dom/client'

import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { Gallery } from './Gallery.tsx'

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <KivoThemeProvider>
      <Gallery />
    </KivoThemeProvider>,
  )
