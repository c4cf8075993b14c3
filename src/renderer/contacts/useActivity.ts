import { gather, isIncomplete } from '#renderer/data/gather.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import type { CallHistoryRow, VoicemailRecord } from '#shared/callHistory.ts'
import type { KnownLine } from '#shared/lines.ts'
import type { ConversationRecord } from '#shared/messages.ts'

const CALLS_PER_LINE = 200
const VOICEMAILS_PER_LINE = 100
const NONE: never[] = []

export interface Activity {
  calls: readonly CallHistoryRow[]
  voicemails: readonly VoicemailRecord[]
  convs: readonly ConversationRecord[]
  loading: boolean
  incomplete: boolean
  reload: () => Promise<void>
}

/** The recent calls, voicemails and conversations of all lines. */
export function useActivity(lines: readonly KnownLine[]): Activity {
  const lineIds = lines.map(({ id }) => id)
  const calls = useLoad({
    key: ['contacts', 'calls', lineIds],
    load: () => gather(lineIds, (id) => window.kivo.calls.list(id, { limit: CALLS_PER_LINE })),
    // Also polled: a crisis call must show even if its event was missed.
    live: { signals: ['calls'] },
  })
  const voicemails = useLoad({
    key: ['contacts', 'voicemails', lineIds],
    load: () => gather(lineIds, (id) => window.kivo.voicemails.list(id, { limit: VOICEMAILS_PER_LINE })),
    live: { signals: ['calls'], pollMs: false },
  })
  const convs = useLoad({
    key: ['contacts', 'conversations'],
    load: () => window.kivo.conversations.listAll(),
    live: { signals: ['sms'], pollMs: false },
    compare: false,
  })
  return {
    calls: calls.data?.rows ?? NONE,
    voicemails: voicemails.data?.rows ?? NONE,
    convs: convs.data ?? NONE,
    loading: calls.loading || voicemails.loading || convs.loading,
    incomplete: isIncomplete(calls) || isIncomplete(voicemails) || convs.failed || convs.stale,
    reload: async () => void (await Promise.all([calls.reload(), voicemails.reload(), convs.reload()])),
  }
}

export type LineName = (lineId: string) => string

/** "Front desk line"; empty for a line that the practice doesn't have. */
export function lineNameIn(lines: readonly KnownLine[]): LineName {
  return (lineId) => {
    const line = lines.find(({ id }) => id === lineId)
    if (!line) return ''
    const name = line.display_name.trim() || 'Line'
    return /\bline$/i.test(name) ? name : `${name} line`
  }
}
