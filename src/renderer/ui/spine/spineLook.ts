/**
 * Chooses a row's dot and whether it can be marked done. Only tasks can be, and an urgent visit
 * shows no dot.
 */
export type SpineStatus = 'none' | 'attention' | 'urgent'
export type SpineKind = 'task' | 'visit' | 'ai'
export type DotTone = 'urgent' | 'attention' | 'ai'

export function spineLook(status: SpineStatus, kind: SpineKind): { dot: DotTone | null; canBeDone: boolean } {
  if (kind === 'ai') return { dot: 'ai', canBeDone: false }
  if (kind === 'visit') return { dot: status === 'attention' ? 'attention' : null, canBeDone: false }
  return { dot: status === 'none' ? null : status, canBeDone: true }
}
