// oxlint-disable-next-line kivo/folder-order
import { myCallsStore } from '#renderer/account/myCallsStore.ts'
// oxlint-disable-next-line kivo/folder-order
import { navRequests } from '#renderer/frame/shell/navRequests.ts'

import { clearAllDrafts } from './drafts.ts'
import { queryClient } from './queryClient.ts'

/** What the page knows of one person and practice: one line a feature. */
const resets: (() => void)[] = [() => queryClient.clear(), clearAllDrafts, myCallsStore.clear, navRequests.clear]

/** At sign-out, before another practice, and when another person signed in. */
export function resetPage(): void {
  for (const reset of resets) reset()
}
