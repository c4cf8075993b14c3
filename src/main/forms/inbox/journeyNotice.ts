import { warnOf } from '#main/core/logEvent.ts'
import type { SubmissionStatus } from '#shared/forms/formsInbox.ts'

import type { InboxDeps, InboxRun } from './inboxContext.ts'

/** Longer than "Undo" is offered: a journey that was stopped can't be started again. */
const DELAY_MS = 7000

/** Tells the client journeys which submissions the practice has dealt with. */
export function createJourneyNotice({ tellClientJourneys, submissions, warn }: InboxDeps) {
  const waiting = new Map<NodeJS.Timeout, () => Promise<void>>()

  async function tell(run: InboxRun, ids: string[], status: Exclude<SubmissionStatus, 'new'>): Promise<void> {
    run.check()
    // One that was deleted meanwhile has been dealt with, too.
    const settled = ids.filter((id) => (submissions.get(run.practiceId, id)?.status ?? status) === status)
    if (settled.length > 0) await tellClientJourneys(settled, status)
  }

  return {
    tellLater(run: InboxRun, ids: string[], status: Exclude<SubmissionStatus, 'new'>): void {
      const send = () => {
        clearTimeout(timer)
        waiting.delete(timer)
        return tell(run, ids, status).catch(warnOf(warn, 'client_journey_submission_status_failed'))
      }
      const timer = setTimeout(() => void send(), DELAY_MS).unref()
      waiting.set(timer, send)
    },
    tellNow: () => Promise.all([...waiting.values()].map((send) => send())),
  }
}
