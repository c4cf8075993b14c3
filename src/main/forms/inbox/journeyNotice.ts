import { warnOf } from '#main/core/logEvent.ts'
import { UNTOLD_JOURNEYS_META_KEY } from '#main/core/wipeClasses.ts'
import type { SubmissionStatus } from '#shared/forms/formsInbox.ts'

import type { InboxDeps, InboxRun } from './inboxContext.ts'

/** Longer than "Undo" is offered: a journey that was stopped can't be started again. */
const DELAY_MS = 7000

type Settled = Exclude<SubmissionStatus, 'new'>

interface Untold {
  id: string
  status: Settled
  at: number
}

/**
 * Tells the client journeys which submissions the practice has dealt with. What they can't hear, as while offline, is kept
 * for a later sync, also beyond a restart: otherwise a colleague would follow up on a client who was turned away.
 */
export function createJourneyNotice({ tellClientJourneys, submissions, meta, now, warn }: InboxDeps) {
  const waiting = new Map<NodeJS.Timeout, () => Promise<void>>()
  const keyOf = ({ practiceId, sub }: InboxRun) => `${UNTOLD_JOURNEYS_META_KEY}${practiceId}:${sub}`
  const untold = (run: InboxRun) => JSON.parse(meta.get(keyOf(run)) ?? '[]') as Untold[]
  const keep = (run: InboxRun, rows: Untold[]) => meta.set(keyOf(run), JSON.stringify(rows))

  async function tell(run: InboxRun, until: number): Promise<void> {
    run.check()
    for (const status of ['done', 'spam'] as const) {
      const due = untold(run).filter((one) => one.status === status && one.at <= until)
      // One that was deleted meanwhile has been dealt with, too.
      const ids = due
        .map(({ id }) => id)
        .filter((id) => (submissions.get(run.practiceId, id)?.status ?? status) === status)
      if (due.length === 0 || (ids.length > 0 && !(await tellClientJourneys(ids, status)))) continue
      run.check()
      const isTold = ({ id, at }: Untold) => due.some((one) => one.id === id && one.at === at)
      keep(
        run,
        untold(run).filter((one) => !isTold(one)),
      )
    }
  }
  const tryToTell = (run: InboxRun, until: number) =>
    tell(run, until).catch(warnOf(warn, 'client_journey_submission_status_failed'))

  return {
    tellLater(run: InboxRun, ids: string[], status: Settled): void {
      const at = now()
      keep(run, [...untold(run).filter(({ id }) => !ids.includes(id)), ...ids.map((id) => ({ id, status, at }))])
      const send = () => {
        clearTimeout(timer)
        waiting.delete(timer)
        return tryToTell(run, at)
      }
      const timer = setTimeout(() => void send(), DELAY_MS).unref()
      waiting.set(timer, send)
    },
    tellNow: () => Promise.all([...waiting.values()].map((send) => send())),
    tellAgain: (run: InboxRun) => tryToTell(run, now() - DELAY_MS),
  }
}
