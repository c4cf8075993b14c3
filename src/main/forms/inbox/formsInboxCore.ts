/*
 * Puts the parts of the inbox together and decides what runs when. Syncs and retries go through a
 * queue that belongs to one session; the other calls start a run of their own and give an empty
 * result when nobody is signed in. Reading reports copies that no longer open to `repair`, which
 * shares the set `damaged` with the sync and asks for a new pass. After a change, held contacts
 * are dropped where they may be out of date, and `deps.changed()` comes last.
 */
import { warnOf } from '#main/core/logEvent.ts'
import type { InboxState, SubmissionStatus } from '#shared/forms/formsInbox.ts'
import { waitsSince } from '#shared/messages/waiting.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'

import { createAttachments } from './attachmentsCore.ts'
import { completeContacts } from './contactCompletion.ts'
import { createFormWords } from './formWordsCore.ts'
import { startRun, type InboxDeps, type InboxRun } from './inboxContext.ts'
import { createInboxReading } from './inboxReadingCore.ts'
import { createInboxSync } from './inboxSyncCore.ts'
import { createJourneyNotice } from './journeyNotice.ts'

export type FormsInbox = ReturnType<typeof createFormsInbox>

export function createFormsInbox(deps: InboxDeps) {
  const { available, keys, submissions, syncStore, now, info, warn } = deps
  const formWords = createFormWords(deps)
  /** Envelopes whose stored copies no longer open. Each is looked for once: the service may have dropped it. */
  const damaged = new Set<string>()
  const lookedFor = new Set<string>()
  const inbox = createInboxSync(deps, formWords.withFormWords, damaged)
  // `repair` is hoisted but uses `latest`, which is set further down, so the reader must not call
  // it while it's being created.
  const reading = createInboxReading(deps, formWords.withFormWords, repair)
  const journey = createJourneyNotice(deps)

  /** Syncs and retries of one session take turns. The next session never waits for them. */
  function createQueue() {
    const inTurn = createInTurn()
    const queue = {
      isCurrent: deps.epochGuard(),
      syncing: false,
      isDone: true,
      retry: oneMoreRun(() => inTurn('inbox', runRetry)),
      sync: oneMoreRun(() =>
        inTurn('inbox', async () => {
          // Set once its turn has come, so a sync that still waits behind a retry isn't shown as
          // running.
          queue.syncing = true
          // A pass that throws is logged and counts as not done. That is why `sync` doesn't reject
          // for it.
          queue.isDone = (await runSync().catch(warnOf(warn, 'forms_inbox_sync_failed'))) === true
          queue.syncing = false
        }),
      ),
    }
    return queue
  }

  let latest = createQueue()
  // A queue whose session has ended is replaced at the next call. Its running work keeps its own
  // flags and can't change those of the new queue.
  const queue = () => (latest.isCurrent() ? latest : (latest = createQueue()))

  function repair({ practiceId }: InboxRun, envelopeId: string): void {
    if (lookedFor.has(envelopeId)) return
    lookedFor.add(envelopeId)
    damaged.add(envelopeId)
    // A routine sync may read just the newest page, and the envelope can lie far behind it. Both
    // this mark and the entry in `damaged` have to be there before the sync starts.
    syncStore.saveState(practiceId, { needs_full_pass: 1 })
    void queue().sync()
  }

  async function startWithKeys(): Promise<InboxRun | null> {
    const run = await startRun(deps)
    if (run && !keys.ready()) await keys.sync()
    run?.check()
    return run
  }

  /** Resolves with whether all that had arrived was read and stored. */
  async function runSync(): Promise<boolean> {
    const run = await startWithKeys()
    // With nobody signed in there is nothing to read. True keeps a caller that repeats until done
    // from going on for ever.
    if (!run) return true
    // "locked": the service didn't say which key is this person's.
    const isDone = keys.ready() ? await inbox.runSyncPass(run) : keys.status().state !== 'locked'
    journey.tellAgain(run)
    // Failures in this step and the next are only logged: the submissions are already stored, so
    // they don't change `isDone`.
    await inbox.runStatusSync(run).catch(warnOf(warn, 'forms_submission_status_failed'))
    if (await completeContacts(deps, run).catch(warnOf(warn, 'forms_inbox_senders_failed'))) {
      // Contacts held from before the completion would hide the new ones. They go first, because
      // `changed` may lead to a new reading at once.
      reading.reset()
      deps.changed()
    }
    return isDone
  }

  async function runRetry(): Promise<{ opened: number; still: number }> {
    const run = await startWithKeys()
    if (run && keys.ready()) return inbox.retryFailures(run)
    return { opened: 0, still: run ? syncStore.failureCount(run.practiceId) : 0 }
  }

  // With nobody signed in the counts are zero. `readsHistory` is true while a pass waits to be
  // resumed, or while a sync runs and no full pass has ever finished.
  async function state(): Promise<InboxState> {
    const run = await startRun(deps)
    const { syncing } = queue()
    const read = run && syncStore.state(run.practiceId)
    const waitingSince = run ? waitsSince('unreached', now(), submissions.knownSince(run) || now()) : 0
    return {
      available,
      keys: !available
        ? 'unavailable'
        : inbox.isNotLinked()
          ? 'not_linked'
          : keys.ready()
            ? 'ready'
            : keys.status().state,
      newCount: run ? submissions.newCount(run.practiceId) : 0,
      failures: run ? syncStore.failureCount(run.practiceId) : 0,
      unopened: run ? syncStore.unopenedSince(run.practiceId, waitingSince) : 0,
      syncing,
      unreachable: inbox.isUnreachable(),
      lastSyncedAt: inbox.lastSyncedAt(),
      readsHistory: read !== null && (read.resume_cursor !== null || (syncing && read.last_full_pass_at === null)),
    }
  }

  async function setStatus(submissionIds: string[], status: SubmissionStatus): Promise<{ updated: number }> {
    const run = await startRun(deps)
    const updated = run ? submissions.setStatus(run, submissionIds, status, now()) : 0
    if (updated > 0) deps.changed()
    // Going back to "new" is not passed on, and neither is a call that changed nothing.
    if (run && updated > 0 && status !== 'new') journey.tellLater(run, submissionIds, status)
    return { updated }
  }

  async function remove(submissionIds: string[]): Promise<{ deleted: number }> {
    const run = await startRun(deps)
    const deleted = run ? submissions.remove(run, submissionIds, now()) : 0
    if (deleted > 0) {
      info('forms_submissions_deleted', { count: deleted })
      reading.reset()
      deps.changed()
    }
    return { deleted }
  }

  async function wasDeleted(submissionId: string): Promise<boolean> {
    const run = await startRun(deps)
    return run !== null && submissions.wasDeleted(run, submissionId)
  }

  return {
    ...reading,
    wasDeleted,
    openAttachment: createAttachments(deps),
    state,
    setStatus,
    remove,
    /** Never rejects for a pass that failed. */
    sync: () => queue().sync().then(state),
    /** The same for whoever repeats it until it is done. */
    read: async () => {
      // Kept across the wait. Asking `queue()` again afterwards could give a new session's queue,
      // whose `isDone` is still true though it has read nothing.
      const current = queue()
      await current.sync()
      return current.isDone
    },
    retry: () => queue().retry(),
    /** After new keys: what waited for them, then what is new. */
    catchUp: async () => {
      const current = queue()
      await current.retry()
      await current.sync()
      return current.isDone
    },
    tellJourneysNow: journey.tellNow,
    // Leaves the queue alone, which goes by the session and replaces itself.
    reset: () => {
      inbox.reset()
      reading.reset()
      formWords.reset()
      damaged.clear()
      lookedFor.clear()
    },
  }
}
