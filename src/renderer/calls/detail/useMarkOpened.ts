import { useEffect, useEffectEvent } from 'react'

import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { useCovered } from '#ui/theme/covered.ts'

/** Opening a missed call marks it seen, and its voicemail heard. Returns the same for a voicemail that came later. */
export function useMarkOpened({ kind, call, seen, voicemail }: CallItem, onChanged: () => void): () => void {
  function mark() {
    const marks = [
      !seen && (kind === 'missed' || kind === 'voicemail') && window.kivo.calls.markSeen(call.id),
      voicemail?.listened === false && window.kivo.voicemails.markListened(voicemail.id),
    ].filter((sent) => !!sent)
    // A mark that fails leaves the call new, which is the safe side.
    if (marks.length > 0) Promise.all(marks).then(onChanged, () => {})
  }

  // A click on a notice opens the call behind the lock screen, where nobody has seen or heard it.
  const covered = useCovered()
  const markOnOpening = useEffectEvent(mark)
  useEffect(() => (covered ? undefined : markOnOpening()), [covered])
  return mark
}
