/*
 * Puts Kivo's own drawings where the framework would show its loading icons. The exported objects
 * hold elements that are created once, and importing the module also changes the default of `Spin`
 * for the whole program.
 */
import { Spin } from 'antd'

import { cx } from '#ui/cx.ts'
import { BambooDrawing } from '#ui/loaders/BambooDrawing.tsx'
import { KivoButtonLoadingIcon } from '#ui/loaders/KivoButtonLoadingIcon.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

/**
 * `Spin` clones its indicator with a class name of its own, so that has to reach the outer span.
 */
function KivoSpinIndicator({ className }: { className?: string }) {
  return (
    <span
      className={cx('kivo-ldr', 'kivo-ldr--bamboo', 'kivo-ldr--delayed', 'kivo-ldr--em', className)}
      role="status"
      aria-live="polite"
    >
      <BambooDrawing />
      <span className="kivo-ldr-sr">Loading</span>
    </span>
  )
}

const KivoSelectLoadingIcon = () => <KivoLoader size={16} label="Loading options" />

export const SPIN = { indicator: <KivoSpinIndicator /> }
export const BUTTON = { loadingIcon: <KivoButtonLoadingIcon /> }
export const SELECT = { loadingIcon: <KivoSelectLoadingIcon /> }

// Also for spinners drawn outside the provider.
Spin.setDefaultIndicator(SPIN.indicator)
