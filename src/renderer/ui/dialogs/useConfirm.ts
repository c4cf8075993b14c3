import { createContext, use, useCallback, useEffect, useRef, type ReactNode } from 'react'

export interface ConfirmOptions {
  title: ReactNode
  text?: ReactNode
  confirmLabel: string
  cancelLabel?: string
  danger?: boolean
  /** Runs on confirmation while the dialog stays open. If it throws, the dialog shows why and offers another try. */
  run?: () => Promise<unknown>
  /** Shown when `run` was refused without a readable message. */
  failureText?: string
}

export type ShowConfirm = (options: ConfirmOptions, signal: AbortSignal | undefined) => Promise<boolean>

export const ConfirmContext = createContext<ShowConfirm>(() => {
  throw new Error('useConfirm needs a KivoThemeProvider above it')
})

/** Asks a yes-or-no question. A lock, a newer question and the caller's unmounting all answer false. */
export function useConfirm(): (options: ConfirmOptions) => Promise<boolean> {
  const show = use(ConfirmContext)
  const mounted = useRef<AbortSignal>(undefined)
  useEffect(() => {
    const controller = new AbortController()
    mounted.current = controller.signal
    return () => controller.abort()
  }, [])
  return useCallback((options) => show(options, mounted.current), [show])
}
