import './frameworkSheets.css'
import './framework.css'
import '#ui/styles.ts'
import { StyleProvider } from '@ant-design/cssinjs'
import { App, ConfigProvider } from 'antd'
import { useEffect, useMemo, useState, type ReactNode } from 'react'

import { ConfirmHost } from '#ui/dialogs/ConfirmHost.tsx'

import { resolveScheme } from './appearance.ts'
import { BUTTON, SELECT, SPIN } from './busyIndicators.tsx'
import { styleCache } from './styleCache.ts'
import { buildThemeConfig, FRAMEWORK_VARIABLES } from './themeConfig.ts'
import { useAppearance } from './useAppearance.ts'
import { useReducedMotion } from './useReducedMotion.ts'
import { useSystemDark } from './useSystemDark.ts'

/** The framework's own container joins the page only after a dialog has drawn, too late for a field with `autoFocus`. */
const inBody = () => document.body

export function KivoThemeProvider({ children }: { children: ReactNode }) {
  const choice = useAppearance()
  const scheme = resolveScheme(choice, useSystemDark())
  const reduceMotion = useReducedMotion()
  const theme = useMemo(() => buildThemeConfig(scheme, reduceMotion), [scheme, reduceMotion])

  useEffect(() => {
    const root = document.documentElement
    if (choice === 'system') delete root.dataset.theme
    else root.dataset.theme = choice
    root.dataset.colorScheme = scheme
    root.classList.add(FRAMEWORK_VARIABLES)
  }, [choice, scheme])

  // The framework wraps its children once `motion` first differs from the provider above, and that builds the page
  // anew: a running call and every draft would be gone. An outer provider that differs from the start prevents it.
  const [outer] = useState(() => ({ token: { motion: reduceMotion }, cssVar: { key: `${FRAMEWORK_VARIABLES}-outer` } }))

  return (
    <StyleProvider layer cache={styleCache}>
      <ConfigProvider theme={outer}>
        <ConfigProvider theme={theme} getPopupContainer={inBody} spin={SPIN} button={BUTTON} select={SELECT}>
          <App component={false}>
            <ConfirmHost>{children}</ConfirmHost>
          </App>
        </ConfigProvider>
      </ConfigProvider>
    </StyleProvider>
  )
}
