import type { Feature } from '#renderer/frame/shell/feature.ts'

export const linesFeature: Feature = {
  pages: {
    LinesPage: () => import('./list/LinesPage.tsx'),
    LinePage: () => import('./line/LinePage.tsx'),
    PortOutRoute: () => import('./moves/PortOutRoute.tsx'),
  },
  needs: async (thing) => {
    const { lineNeeds } = await import('./lineNeeds.ts')
    const { portingNeeds } = await import('#renderer/porting/portingNeeds.ts')
    return (await Promise.all([lineNeeds(thing), portingNeeds(thing)])).flat()
  },
  parts: { ClosedLineReminder: () => import('./closed/ClosedLineReminder.tsx') },
}
