/**
 * Turns raw counts, which may be null, negative or fractional, into badge text, spoken labels and
 * sums. Each of them goes through unreadCount first, so 99.7 shows as 99, while 100 shows as 99+.
 */
const NAV_BADGE_MAX = 99

/** Normalises any value to a whole, non-negative count. */
export const unreadCount = (count: number | null | undefined): number =>
  count && Number.isFinite(count) && count > 0 ? Math.floor(count) : 0

export function navBadgeText(count: number | null | undefined): string {
  const unread = unreadCount(count)
  if (unread > NAV_BADGE_MAX) return `${NAV_BADGE_MAX}+`
  return unread ? String(unread) : ''
}

export function navAriaLabel(label: string, count: number | null | undefined): string {
  const unread = unreadCount(count)
  return unread ? `${label}, ${unread} unread` : label
}

export const groupTotal = (counts: readonly (number | null | undefined)[]): number =>
  counts.reduce<number>((total, count) => total + unreadCount(count), 0)
