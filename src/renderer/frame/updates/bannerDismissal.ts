import { createStore } from '#renderer/data/kept/createStore.ts'
import { recordOf } from '#shared/values/read.ts'

import type { BannerDismissal } from './updateViews.ts'

const KEY = 'kivo.updateBanner.dismissed'

function stored(): BannerDismissal | null {
  try {
    const { version, until } = recordOf(JSON.parse(sessionStorage.getItem(KEY) ?? 'null'))
    return typeof version === 'string' && typeof until === 'number' ? { version, until } : null
  } catch {
    return null
  }
}

/** Belongs to the computer, and lasts until Kivo closes. */
export const bannerDismissal = createStore<BannerDismissal | null>(stored(), { keep: true })

export function dismissBanner(next: BannerDismissal | null): void {
  bannerDismissal.set(next)
  try {
    if (next) sessionStorage.setItem(KEY, JSON.stringify(next))
    else sessionStorage.removeItem(KEY)
  } catch {
    // The store keeps it as long as the page lives.
  }
}
