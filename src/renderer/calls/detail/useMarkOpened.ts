import { useEffect, useEffectEvent } from 'react'

import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { useCovered } from '#ui/theme/covered.ts'

/**
 * Opening a missed call marks it seen. A voicemail counts only once it was heard: if the phone rings before, its client is
 * still waiting. Returns what marks it then.
 */
export function useMarkOpened({ kind, call, mine, seen, voicemail }: CallItem, onChanged: () => void): () => void {
  function mark(played: boolean) {
    // Its client would leave the Today of those who are on the line.
    if (!mine) return
    const marks = [
      !seen && (kind === 'missed' || (kind === 'voicemail' && played)) && window.kivo.calls.markSeen(call.id),
      played && voicemail?.listened === false && window.kivo.voicemails.markListened(voicemail.id),
    ].filter((sent) => !!sent)
    // A mark that fails leaves the call new, which is the safe side.
    if (marks.length > 0) Promise.all(marks).then(onChanged, () => {})
  }

  // A click on a notice opens the call behind the lock screen, where nobody has seen it.
  const covered = useCovered()
  const markOnOpening = useEffectEvent(() => mark(false))
  useEffect(() => (covered ? undefined : markOnOpening()), [covered])
  return () => mark(true)
}
