import { warnOf } from '#main/core/logEvent.ts'
import type { SubmissionStatus } from '#shared/formsInbox.ts'

import type { InboxDeps, InboxRun } from './inboxContext.ts'

/** Longer than "Undo" is offered: a journey that was stopped can't be started again. */
const DELAY_MS = 7000

/** Stops the follow-up of a new client once the practice has dealt with their submission. */
export function createJourneyNotice({ request, submissions, warn }: InboxDeps) {
  const waiting = new Map<NodeJS.Timeout, () => Promise<void>>()

  async function tell(run: InboxRun, ids: string[], status: SubmissionStatus): Promise<void> {
    for (const id of ids) {
      run.check()
      // One that was deleted meanwhile has been dealt with, too.
      if ((submissions.get(run.practiceId, id)?.status ?? status) !== status) continue
      const answer = await request(`/client-journey/submissions/${encodeURIComponent(id)}/status`, {
        method: 'POST',
        body: { status },
      })
      if (answer.status === 404) return
      if (answer.outcome !== 'done') warn('client_journey_submission_status_failed', { status: answer.status })
    }
  }

  return {
    tellLater(run: InboxRun, ids: string[], status: SubmissionStatus): void {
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
