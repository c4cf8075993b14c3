import './toast.css'
import { App } from 'antd'
import { createElement, useEffect, useMemo, type ReactNode } from 'react'

export interface ToastOptions {
  /** 0 keeps the toast until somebody presses "OK". */
  seconds?: number
  /** A toast replaces an earlier one with the same key. Defaults to the text. */
  key?: string
  action?: { label: string; onClick: () => void }
}

/** For a failure that must not pass unseen. A lock covers it, and it is there again after the unlock. */
export const UNTIL_READ: ToastOptions = { seconds: 0 }

const OK = { label: 'OK', onClick: () => {} }

type Tone = 'success' | 'info' | 'warning' | 'error'

export type Toast = Record<Tone, (text: ReactNode, options?: ToastOptions) => void> & {
  dismiss: (key: string) => void
}

const SECONDS: Record<Tone, number> = { success: 3, info: 3, warning: 5, error: 5 }
const SECONDS_WITH_ACTION = 8
/** Not 0: the framework closes a toast at once whose time changes to that. */
const HELD_SECONDS = 3600

/** Toasts on screen, by the key that they were shown with. */
const onScreen = new Map<string, { id: string; untilRead: boolean }>()

/** Short messages at the top of the window. Inside the shell, a lock covers them. */
export function useToast(): Toast {
  const { message } = App.useApp()
  return useMemo(() => {
    const dismiss = (key: string) => {
      message.destroy(onScreen.get(key)?.id ?? key)
      onScreen.delete(key)
    }
    const show =
      (type: Tone): Toast[Tone] =>
      (text, { seconds, action, key = typeof text === 'string' ? text : crypto.randomUUID() } = {}) => {
        const id = crypto.randomUUID()
        const actions = [...(action ? [action] : []), ...(seconds === 0 ? [OK] : [])]
        const buttons = actions.map(({ label, onClick }) =>
          createElement(
            'button',
            {
              key: label,
              type: 'button',
              className: 'kivo-link kivo-toast__action',
              onClick() {
                dismiss(key)
                onClick()
              },
              // Like the pointer, the keyboard keeps the toast from going away.
              onFocus: () => seconds !== 0 && open(HELD_SECONDS),
              onBlur: () => seconds !== 0 && window.setTimeout(() => message.destroy(id), SECONDS_WITH_ACTION * 1000),
            },
            label,
          ),
        )
        const open = (duration: number) =>
          void message.open({
            type,
            key: id,
            onClose: () => void (onScreen.get(key)?.id === id && onScreen.delete(key)),
            content: createElement('span', null, text, buttons),
            duration,
          })
        // The framework never closes a toast that is shown again while it fades out, so each is a new one.
        dismiss(key)
        onScreen.set(key, { id, untilRead: seconds === 0 })
        open(seconds ?? (action ? SECONDS_WITH_ACTION : SECONDS[type]))
      }
    return { success: show('success'), info: show('info'), warning: show('warning'), error: show('error'), dismiss }
  }, [message])
}

/** Mounted when a lock covers the page, it closes the toasts that would have gone by themselves. */
export function DismissToasts() {
  const { message } = App.useApp()
  useEffect(() => {
    for (const { id, untilRead } of onScreen.values()) if (!untilRead) message.destroy(id)
  }, [message])
  return null
}
