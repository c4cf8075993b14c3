/*
 * Boils the changes of single lines down to one state for the whole computer. A change edits the
 * set of stopped lines, and it is pushed, logged and notified only when that set turns from empty
 * to filled or back.
 */
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import type { LogEvent } from '#main/core/logEvent.ts'

import type { RingOnlyChange } from './identityRecords.ts'

const RING_ONLY_STOPPED_COPY = {
  title: 'Calls aren’t ringing on this computer',
  body: 'Kivo couldn’t keep this computer ringing for your calls. Open Kivo and sign in to start again.',
}

export interface RingOnlyNoticeDeps {
  notify: (notice: NotifyRequest) => void
  push: (state: { stopped: boolean }) => void
  log: LogEvent
}

/** Says once that calls stopped ringing here, however many lines are affected, and again when all of them ring. */
export function createRingOnlyNotice({ notify, push, log }: RingOnlyNoticeDeps) {
  const stoppedLines = new Set<string>()
  let episode = 0
  const stopped = () => stoppedLines.size > 0

  function change(news: RingOnlyChange): void {
    const before = stopped()
    if (news.stopped) stoppedLines.add(news.lineId)
    else if (news.lineId === null) stoppedLines.clear()
    else stoppedLines.delete(news.lineId)
    if (stopped() === before) return

    push({ stopped: news.stopped })
    if (!news.stopped) return log('ring_only_resumed', {})
    // Counting gives the second stop another notice key than the first.
    episode += 1
    log('ring_only_stopped', { line_id: news.lineId, code: news.code })
    notify({
      kind: 'other',
      ...RING_ONLY_STOPPED_COPY,
      generic: RING_ONLY_STOPPED_COPY,
      key: `ring_only_stopped:${episode}`,
      evenWhenFocused: true,
      alwaysThrough: true,
    })
  }

  return { change, stopped }
}
