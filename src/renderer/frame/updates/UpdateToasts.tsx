/*
 * Listens to update statuses while mounted, shows or closes a toast as updateNotice says, and
 * draws nothing itself.
 */
import { useEffect } from 'react'

import { useToast } from '#ui/useToast.ts'

import { updateNotice } from './updateViews.ts'

/**
 * Shared by the toasts here, so that `close` reaches whichever one is up.
 */
const KEY = 'kivo-update'
const SECONDS = { loading: 0, error: 6, success: 3, info: 3 }

/** One toast at a time follows an update that the person asked for. */
export function UpdateToasts() {
  const toast = useToast()
  useEffect(
    () =>
      window.kivo.updater.onStatus((_event, status) => {
        const view = updateNotice(status)
        if (!view) return
        if (view.kind === 'close') return toast.dismiss(KEY)
        // Loading borrows the info toast but keeps its own entry in SECONDS.
        const show = view.kind === 'loading' ? toast.info : toast[view.kind]
        show(view.text, { key: KEY, seconds: SECONDS[view.kind] })
      }),
    [toast],
  )
  return null
}
