/*
 * Draws the same children in two columns, each under its own antd theme and its own App. The
 * children are mounted once per column, so their state is separate: what is opened or selected in
 * light stays as it was in dark. Popups, messages and notifications are sent to the column they
 * come from, where its scheme applies to them.
 */
import { App, ConfigProvider } from 'antd'
import { useRef, type ReactNode } from 'react'

import type { ColorScheme } from '#ui/theme/palette.ts'
import { buildThemeConfig } from '#ui/theme/themeConfig.ts'
import { useReducedMotion } from '#ui/theme/useReducedMotion.ts'

function Side({ scheme, children }: { scheme: ColorScheme; children: ReactNode }) {
  const side = useRef<HTMLDivElement>(null)
  // Replaces any cssVar setting the built theme has. Both themes are on the page at once, and antd
  // ties a theme's CSS variables to this key, so each scheme needs a key of its own.
  const theme = { ...buildThemeConfig(scheme, useReducedMotion()), cssVar: { prefix: 'ant', key: `gallery-${scheme}` } }
  // A function, so the ref is read when a layer opens and not during render. The ref is null until
  // the column is mounted, and until then the body takes its place.
  const place = { getContainer: () => side.current ?? document.body }
  return (
    <div ref={side} className={`gallery-side gallery-${scheme}`} data-kivo-scheme={scheme}>
      <ConfigProvider theme={theme} getPopupContainer={place.getContainer}>
        <App component={false} message={place} notification={place}>
          {children}
        </App>
      </ConfigProvider>
    </div>
  )
}

/** One piece of the design system, light and dark side by side. */
export function Specimen({ name, children }: { name: string; children: ReactNode }) {
  return (
    <section className="gallery-specimen" aria-label={name}>
      <h3>{name}</h3>
      <div className="gallery-sides">
        <Side scheme="light">{children}</Side>
        <Side scheme="dark">{children}</Side>
      </div>
    </section>
  )
}
