/*
 * Turns sealed envelopes into stored submissions. Each one is opened and becomes either a row with
 * its contents sealed again for the practice, or a failure row with a reason. Nothing is written
 * until the whole batch has been gone through, and the service hears of a submission only after it
 * was stored. The damaged set is shared with the caller: envelopes in it replace their stored rows
 * instead of being inserted, and then leave the set.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { createBreather } from '#main/core/async/createBreather.ts'
import { shortError } from '#main/core/logEvent.ts'
import type { FailureReason } from '#shared/forms/formsInbox.ts'

import type { WithFormWords } from './formWordsCore.ts'
import { type InboxDeps, type InboxRun } from './inboxContext.ts'
import type { FailureRow } from './inboxSyncStore.ts'
import { contactFrom } from './submissionAnswers.ts'
import {
  isSubmissionPayload,
  metaInfo,
  trimmed,
  type InboxEnvelope,
  type StoredSubmission,
} from './submissionRecords.ts'
import type { NewSubmission } from './submissionsStore.ts'

type OpenEnvelope = ReturnType<InboxDeps['keys']['openAll']>

/** Opens envelopes, stores what opened, records what didn't, and acknowledges what is safely stored. */
export function createEnvelopeIntake(deps: InboxDeps, withFormWords: WithFormWords, damaged: Set<string>) {
  const { keys, fields, submissions, syncStore, request, now, warn } = deps
  const seal = ({ practiceId }: InboxRun, text: string) => fields.encryptFieldFor(practiceId, 'submissions', text)

  // Failure comes back as a string and success as an object, which is how takeIn tells them apart.
  async function payloadOf(
    envelope: InboxEnvelope,
    open: OpenEnvelope,
  ): Promise<StoredSubmission['payload'] | FailureReason> {
    try {
      const payload = await open(envelope)
      return isSubmissionPayload(payload) ? payload : 'bad_payload'
    } catch (error) {
      if ((error as Error).message === 'invalid_json') return 'bad_payload'
      // The first version held is taken as the newest. If that is 3, an envelope for 4 lacks its
      // key, while one for 2, or without a version, counts as one that can't be opened. Without
      // any key, it is always a missing one.
      const [newest] = keys.status().versionsHeld
      return newest === undefined || (envelope.key_version ?? 0) > newest ? 'key_missing' : 'cannot_open'
    }
  }

  async function submissionRow(
    run: InboxRun,
    envelope: InboxEnvelope,
    payload: StoredSubmission['payload'],
  ): Promise<NewSubmission> {
    const meta = metaInfo(envelope.meta)
    const formId = meta.formId ?? (trimmed(payload.form_id) || null)
    // Comes before the contact is looked for, since that search uses the labels that may be filled
    // in here.
    const stored = await withFormWords({ payload, labels: meta.labels, options: meta.options }, formId)
    const { name, email, phone } = contactFrom(payload.fields, stored.labels)
    return {
      submission_id: meta.submissionId ?? envelope.envelope_id,
      envelope_id: envelope.envelope_id,
      form_id: formId,
      form_title: meta.formTitle,
      form_mode: meta.formMode,
      received_at: envelope.created_at ?? now(),
      payload_enc: await seal(run, JSON.stringify(stored)),
      contact_name_enc: name ? await seal(run, name) : null,
      contact_email_enc: email ? await seal(run, email) : null,
      contact_phone_enc: phone ? await seal(run, phone) : null,
      packet_id: meta.packetId,
      packet_session_id: meta.packetSessionId,
      packet_item_index: meta.packetIndex,
      packet_items_total: meta.packetTotal,
      packet_title: meta.packetTitle,
    }
  }

  // The meta is taken out of the envelope first, so that it reaches the row only in sealed form.
  async function failureRow(
    run: InboxRun,
    { meta, created_at, ...envelope }: InboxEnvelope,
    reason: FailureReason,
  ): Promise<FailureRow> {
    warn('forms_inbox_envelope_unreadable', {
      envelope_id: envelope.envelope_id,
      reason,
      key_version: envelope.key_version,
    })
    return {
      ...envelope,
      reason,
      meta_enc: meta ? await seal(run, JSON.stringify(meta)) : null,
      received_at: created_at ?? now(),
    }
  }

  async function acknowledge({ envelope_id }: NewSubmission): Promise<void> {
    const answer = await request('/envelopes/ack', { method: 'POST', body: { envelope_id, ack: 'delivered' } })
    // A refusal is only noted, because the submission is stored by now.
    if (!succeeded(answer)) warn('forms_inbox_ack_failed', { envelope_id, status: answer.status })
  }

  /** Envelopes counted as neither stored nor failed met a fault of this computer, and are opened again later. */
  return async function takeIn(
    run: InboxRun,
    envelopes: InboxEnvelope[],
    open = keys.openAll(envelopes),
  ): Promise<{ stored: number; failed: number }> {
    const opened: NewSubmission[] = []
    const failures: FailureRow[] = []
    const breathe = createBreather()
    try {
      for (const envelope of envelopes) {
        await breathe()
        // Giving way may have let the session end, so the run is checked before each envelope is
        // opened.
        run.check()
        const payload = await payloadOf(envelope, open)
        if (typeof payload === 'string') failures.push(await failureRow(run, envelope, payload))
        else opened.push(await submissionRow(run, envelope, payload))
      }
      // No await follows until the writes are done, so the session can't change between this check
      // and the last of them.
      run.check()
      if (failures.length > 0) syncStore.recordFailures(run.practiceId, failures, now())
      const repaired = opened.filter(({ envelope_id }) => damaged.has(envelope_id))
      if (repaired.length > 0) submissions.replaceSealed(run.practiceId, repaired)
      // Removed only once the replacement went through; if it throws, the envelopes stay marked as
      // damaged.
      for (const { envelope_id } of repaired) damaged.delete(envelope_id)
      const added = opened.filter((submission) => !repaired.includes(submission))
      if (added.length > 0) submissions.insert(run, added, now())
    } catch (error) {
      // A run that has ended throws here and isn't reported as a failed write.
      run.check()
      warn('forms_inbox_write_failed', { error: shortError(error) })
      return { stored: 0, failed: 0 }
    }
    // Only opened envelopes are acknowledged, never failures. After a failed write this isn't
    // reached, so the service isn't told that anything was delivered.
    await Promise.all(opened.map(acknowledge))
    run.check()
    // Five envelopes of which one was unreadable give 4 stored and 1 failed; repaired ones count
    // as stored.
    return { stored: opened.length, failed: failures.length }
  }
}
