import { createRetries } from '#main/core/async/retries.ts'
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
 * until they do, also beyond a restart: otherwise a colleague would follow up on a client who was turned away.
 */
export function createJourneyNotice({ tellClientJourneys, submissions, meta, epochGuard, now, warn }: InboxDeps) {
  const keyOf = ({ practiceId, sub }: InboxRun) => `${UNTOLD_JOURNEYS_META_KEY}${practiceId}:${sub}`
  const untold = (run: InboxRun) => JSON.parse(meta.get(keyOf(run)) ?? '[]') as Untold[]
  const keep = (run: InboxRun, rows: Untold[]) => meta.set(keyOf(run), JSON.stringify(rows))
  let latest: InboxRun | null = null
  /** "Undo" is no longer offered for what was marked until then. */
  let settledAt = 0

  /** Resolves with whether nothing of that time is left to tell. */
  async function tell(run: InboxRun, until: number): Promise<boolean> {
    run.check()
    const isDue = ({ at }: Untold) => at <= until
    for (const status of ['done', 'spam'] as const) {
      const due = untold(run).filter((one) => one.status === status && isDue(one))
      // One that was deleted meanwhile has been dealt with, too.
      const ids = due
        .map(({ id }) => id)
        .filter((id) => (submissions.get(run.practiceId, id)?.status ?? status) === status)
      if (due.length === 0) continue
      const left = ids.length > 0 ? await tellClientJourneys(ids, status) : []
      run.check()
      const isTold = ({ id, at }: Untold) => !left.includes(id) && due.some((one) => one.id === id && one.at === at)
      keep(
        run,
        untold(run).filter((one) => !isTold(one)),
      )
    }
    return !untold(run).some(isDue)
  }

  const keepTelling = createRetries(async () => latest === null || tell(latest, settledAt), epochGuard)
  function tellUntilHeard(run: InboxRun, until: number): void {
    latest = run
    settledAt = Math.max(settledAt, until)
    keepTelling()
  }

  return {
    tellLater(run: InboxRun, ids: string[], status: Settled): void {
      const [at, isCurrent] = [now(), epochGuard()]
      keep(run, [...untold(run).filter(({ id }) => !ids.includes(id)), ...ids.map((id) => ({ id, status, at }))])
      latest = run
      setTimeout(() => isCurrent() && tellUntilHeard(run, at), DELAY_MS).unref()
    },
    tellNow: async (): Promise<void> => {
      const run = latest
      latest = null
      // A sign-out has ended the session's other work by now, but its token still works.
      if (run)
        await tell({ ...run, check: () => {} }, Infinity).catch(warnOf(warn, 'client_journey_submission_status_failed'))
    },
    tellAgain: (run: InboxRun) => tellUntilHeard(run, now() - DELAY_MS),
  }
}
