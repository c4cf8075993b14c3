import { expect, test, vi } from 'vitest'

import { createTestStandings } from '#main/calls/waiting/testStandings.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { envelopeFromApi } from '#main/lines/feed/feedRecords.ts'

import { createCallbackProcessor } from './callbackRequests.ts'
import { createCallbacksStore } from './callbacksStore.ts'
import { createCallNotices } from './callNotices.ts'
import { createCallProcessors } from './callProcessors.ts'
import { createCallsStore } from './callsStore.ts'

const context = { practiceId: 'willow', announce: true, isCurrent: () => true }

/** "Sealed" texts here are their own JSON, and "broken" opens with no key. */
const open = (_lineId: string, { ciphertext_b64 }: { ciphertext_b64: string }): unknown => JSON.parse(ciphertext_b64)

/**
 * Gives each test its own database and its own records. `told` collects contact events and
 * voicemail arrivals, `notices` the texts that would be shown, and `line.hasKey` can be switched
 * during a test to take the line's key away.
 */
function history() {
  const { getDb } = createTestDatabase()
  const told: string[] = []
  const notices: string[] = []
  const line = { hasKey: true }
  const store = createCallsStore(getDb)
  const { announcing, ...late } = createCallNotices({
    store,
    standings: createTestStandings(getDb, () => 2000).standings,
    // An exclamation mark after the title shows that the request was flagged as a crisis.
    notify: ({ title, body, crisis }) => void notices.push(`${title}${crisis ? '!' : ''} ${body}`),
    // The clock stands at 2000 and the calls under test begin earlier. A lookup for the present
    // instead of the call's own time would put the wrong words into a notice and fail the test.
    callerName: async (phone, at) => (at < 2000 ? phone || null : 'Whoever has the number now'),
    lineLabel: () => 'Front desk',
    epochGuard: () => () => true,
    now: () => 2000,
    warn: () => {},
  })
  const process = createCallProcessors({
    store,
    announcing,
    open,
    sealToLine: (_lineId, payload) => (line.hasKey ? JSON.stringify(payload) : null),
    contactEvents: () =>
      ({
        call: ({ outcome }: { outcome: string }) => void told.push(outcome),
        voicemail: (from: string) => void told.push(`voicemail ${from}`),
      }) as never,
    // Recorded first and then passed to the real notices, so a test can check the arrival apart
    // from whether a notice follows.
    voicemailArrived(item, voicemail, isCurrent) {
      told.push(`notice ${voicemail.callId} ${voicemail.durationS}`)
      late.voicemailArrived(item, voicemail, isCurrent)
    },
    warn: () => {},
  })
  // Fields of `item` override the default ids. An envelope that cannot be read throws here, so a
  // mistake in a test's data does not pass for a processor's answer.
  const feed = (type: keyof typeof process, item: object, announce = true) => {
    const envelope = envelopeFromApi({ envelope_id: 'e1', line_id: 'l1', type, ...item }, 'l1', 1000)
    if (!envelope) throw new Error('no envelope')
    return process[type](envelope, { ...context, announce })
  }
  const row = (table: string, id = 'e1') =>
    getDb().prepare<[string], Record<string, unknown>>(`SELECT * FROM ${table} WHERE id = ?`).get(id)
  return { getDb, told, notices, line, feed, row }
}

// `stored` is the first report, `told` the second. A more telling outcome survives a plainer one,
// so `crisis_988` outlasts `voicemail` but gives way to `crisis_escalated`. The last two cases
// differ only in length: a forwarded call of 60 seconds stays forwarded, one of 0 seconds becomes
// missed.
test.each([
  { stored: 'voicemail', told: 'missed', stays: 'voicemail' },
  { stored: 'ai_handled', told: 'answered', stays: 'ai_handled' },
  { stored: 'ai_handled', told: 'forwarded', stays: 'forwarded' },
  { stored: 'voicemail', told: 'answered', stays: 'voicemail' },
  { stored: 'crisis_988', told: 'no_answer', stays: 'crisis_988' },
  { stored: 'crisis_988', told: 'voicemail', stays: 'crisis_988' },
  { stored: 'crisis_988', told: 'crisis_escalated', stays: 'crisis_escalated' },
  { stored: 'answered', told: 'no_answer', stays: 'answered' },
  { stored: 'ringing', told: 'answered', stays: 'answered' },
  { stored: 'ringing', told: 'missed', stays: 'missed' },
  { stored: 'forwarded', told: 'missed', stays: 'forwarded' },
  { stored: 'forwarded', seconds: 0, told: 'missed', stays: 'missed' },
])('a call stored as $stored and reported as $told is $stays', async ({ stored, seconds = 60, told, stays }) => {
  const { feed, row } = history()
  await feed('call_log', { meta: { outcome: stored, duration_s: seconds, from_number: '+15550001111' } })
  // This report has neither length nor number, so the expectation below also shows that missing
  // fields leave the stored ones alone.
  await feed('call_log', { meta: { outcome: told } })
  expect(row('calls')).toMatchObject({ outcome: stays, duration_s: seconds, from_number: '+15550001111' })
})

// A known crisis status decides the outcome of an inbound call. An unknown status changes nothing,
// and neither does a crisis on an outbound call.
test.each([
  { status: '988_given', outcome: 'voicemail', is: 'crisis_988' },
  { status: 'connected', outcome: 'answered', is: 'crisis_escalated' },
  { status: '?', outcome: 'answered', is: 'answered' },
  { status: 'connected', outcome: 'answered', direction: 'outbound', is: 'answered' },
])('a call first seen as $outcome, with a crisis that is $status, is $is', async ({ status, is, ...meta }) => {
  const { feed, row } = history()
  await feed('call_log', { meta: { ...meta, crisis: { status } } })
  expect(row('calls')).toMatchObject({ outcome: is })
})

test('a call’s marks are kept until the service changes them', async () => {
  const { feed, row, told } = history()
  // Of these two steps one survives. The blank name becomes null, the unknown result counts as
  // `failed`, and the step of an unknown kind is dropped.
  const steps = [{ kind: 'tried', name: ' ', result: '?' }, { kind: 'sang' }]
  await feed('call_log', {
    contact_sealed_b64: '{"from_number":"+1999"}',
    meta: {
      done: { done_at: '2026-01-02T03:04:05Z', done_by: { name: ' Sam ' } },
      crisis_steps: steps,
      ai_transfer: '{"status":"answered"}',
    },
  })
  // A report that doesn't mention the marks keeps them. The one further down clears them, `done`
  // by an explicit null and the transfer by a status that isn't known.
  await feed('call_log', { meta: {} })
  expect(row('calls')).toMatchObject({
    from_number: '+1999',
    done_by_name: 'Sam',
    crisis_steps: '[{"kind":"tried","at":null,"name":null,"result":"failed"}]',
    ai_transfer: '{"to_name":"another line","status":"answered","answered_by_name":null}',
  })
  await feed('call_log', { meta: { done: null, ai_transfer: { status: '?' } } })
  expect(row('calls')).toMatchObject({ done_at: null, done_by_name: null, ai_transfer: null })
  // Three reports of the same call make one contact event.
  expect(told).toEqual(['missed'])
})

test('a possible crisis is announced when it begins and when it leaves the caller alone, a missed call once', async () => {
  // Notices wait for a timer before they are shown, so the tests run the timers by hand.
  vi.useFakeTimers()
  const { feed, notices } = history()
  const caller = { contact_sealed_b64: '{"from_number":"+15035550142"}' }
  // Every call begins at 1000, one second before the fixed clock. Emptying `notices` on return
  // means each expectation sees only what its own report caused.
  const call = async (envelope_id: string, meta: object, announce = true) => {
    await feed('call_log', { envelope_id, created_at: new Date(1000).toISOString(), ...caller, meta }, announce)
    await vi.runAllTimersAsync()
    return notices.splice(0)
  }
  expect(await call('c', { outcome: 'ringing' })).toEqual([])
  const crisis = { outcome: 'crisis_escalated' }
  expect(await call('c', { ...crisis, crisis: { status: 'dialing' } })).toEqual([
    'Possible crisis! +15035550142 on Front desk. Calling on-call contacts.',
  ])
  // The caller now has somebody, so the new status is stored without a notice.
  expect(await call('c', { ...crisis, crisis: { status: 'connected', connected_to: 'Sam' } })).toEqual([])
  expect(await call('c', { ...crisis, crisis: { status: 'caller_left' } })).toEqual([
    'Possible crisis! +15035550142 on Front desk. Caller hung up before connecting. Call back now.',
  ])
  expect(await call('c', { ...crisis, crisis: { status: 'caller_left' } })).toEqual([])

  expect(await call('m', { outcome: 'missed' })).toEqual(['Missed call +15035550142 on Front desk'])
  expect(await call('m', { outcome: 'missed' })).toEqual([])
  // A new computer reads the newest calls again with each pass.
  expect(await call('old', { outcome: 'missed' }, false)).toEqual([])
  // The first report stored the call without announcing it, and this one changes nothing, so there
  // is no news.
  expect(await call('old', { outcome: 'missed' })).toEqual([])
  // A transfer that somebody answered leaves nothing to do, even though the outcome says missed.
  // In the next case the transfer is still ringing, and the notice comes only once it is missed.
  expect(await call('s', { outcome: 'missed', ai_transfer: { status: 'answered', to_name: 'Sam' } })).toEqual([])
  const passedOn = { outcome: 'ai_handled', ai_transfer: { status: 'ringing', to_name: 'Sam' } }
  expect(await call('p', passedOn)).toEqual([])
  expect(await call('p', { ...passedOn, ai_transfer: { status: 'missed' } })).toEqual([
    'Missed call +15035550142 on Front desk',
  ])
  // The call back is on the same page of the feed.
  void feed('call_log', {
    envelope_id: 'd',
    created_at: new Date(500).toISOString(),
    ...caller,
    meta: { outcome: 'missed' },
  })
  // Leaves the timers alone, unlike `call`, so that the missed call `d`, both voicemails and the
  // answered call are all stored before anything is judged.
  const voicemail = (envelope_id: string, at: number, duration_s: number) =>
    feed('voicemail', {
      envelope_id,
      duration_s,
      created_at: new Date(at).toISOString(),
      ciphertext_b64: '{"from_number":"+15035550142","audio_b64":"SUQz"}',
    })
  // The answered call `o` begins at 1000 and lasts five minutes. It settles the missed call and
  // the voicemail of 500, but not the voicemail of 1500, which came after it began. That one is
  // the only notice left.
  await voicemail('settled', 500, 5)
  await voicemail('later', 1500, 15)
  expect(await call('o', { outcome: 'answered', duration_s: 300 })).toEqual([
    'New voicemail +15035550142 (0:15) on Front desk',
  ])
  vi.useRealTimers()
})

// Both logs say "answered", and both calls then get an AI transcript. Only the one that names no
// person becomes `ai_handled`, while Sam's stays answered.
test('a call that the AI receptionist took is no talk with a person, whatever its log says', async () => {
  const { feed, row } = history()
  await feed('call_log', { meta: { outcome: 'answered', duration_s: 180 } })
  await feed('call_log', { envelope_id: 'sam', meta: { outcome: 'answered', answered_by: { name: 'Sam' } } })
  for (const call_id of ['e1', 'sam'])
    await feed('ai_call_transcript', { envelope_id: `of ${call_id}`, ciphertext_b64: '{}', meta: { call_id } })
  expect([row('calls'), row('calls', 'sam')]).toMatchObject([{ outcome: 'ai_handled' }, { outcome: 'answered' }])
})

// The call has no log yet when its recording comes. The first log must still be able to make it
// outbound, and the second, which names no direction, must not undo that.
test('an outbound call’s recording can arrive on the feed before the call', async () => {
  const { feed, row } = history()
  await feed('recording', { envelope_id: 'r1', call_id: 'e1', audio_b64: 'SUQz' })
  await feed('call_log', { meta: { direction: 'outbound', outcome: 'answered' } })
  await feed('call_log', { meta: { outcome: 'answered' } })
  expect(row('calls')).toMatchObject({ direction: 'outbound', outcome: 'answered' })
})

test('a voicemail is stored sealed, announced once, and stays deleted once its recording is', async () => {
  const { getDb, feed, row, told } = history()
  const sealed = '{"from_number":"+1555","audio_b64":"SUQz"}'
  // "broken" isn't JSON, so opening it throws. The item is reported as unreadable and leaves no
  // call row behind.
  expect(await feed('voicemail', { ciphertext_b64: 'broken' })).toBe('unreadable')
  expect(row('calls', 'c1')).toBeUndefined()
  expect(await feed('voicemail', { call_id: 'c1', duration_s: 65, ciphertext_b64: sealed })).toBe('new')
  // The same envelope again: it is known by its id, and `told` below holds one arrival and not
  // two.
  expect(await feed('voicemail', { call_id: 'c1', ciphertext_b64: sealed })).toBe('known')
  expect([row('calls', 'c1'), row('voicemails')]).toMatchObject([{ outcome: 'voicemail' }, { audio_path_enc: sealed }])
  expect(told).toEqual(['voicemail +1555', 'notice c1 65'])
  // The AI receptionist had the call before, and the service's row still says so.
  await feed('call_log', { envelope_id: 'c1', meta: { outcome: 'ai_handled' } })
  expect(row('calls', 'c1')).toMatchObject({ outcome: 'voicemail' })

  // A voicemail doesn't replace the outcome of a crisis call.
  await feed('call_log', { envelope_id: 'c3', meta: { outcome: 'crisis_988' } })
  await feed('voicemail', { envelope_id: 'e3', call_id: 'c3', ciphertext_b64: sealed })
  expect(row('calls', 'c3')).toMatchObject({ outcome: 'crisis_988' })

  // This recording comes in the clear, so what is stored is the text that `sealToLine` made of it,
  // here plain JSON.
  await feed('recording', { envelope_id: 'e2', call_id: 'c2', audio_b64: 'SUQz' })
  expect(row('voicemails', 'e2')?.audio_path_enc).toContain('"audio_b64":"SUQz"')
  // The mark on the call outlives the voicemail's row. Without it, an item that the feed sends
  // again would bring back a deleted recording.
  getDb().exec(`DELETE FROM voicemails; UPDATE calls SET recording_deleted = 1`)
  for (const type of ['voicemail', 'recording'] as const) await feed(type, { call_id: 'c1', ciphertext_b64: sealed })
  expect(row('voicemails')).toBeUndefined()
})

test('a voicemail that arrives in the clear waits for the line’s key', async () => {
  const { line, feed, row } = history()
  // Without a key `sealToLine` answers null, and the audio is not stored unsealed. The second
  // attempt has the same envelope id and must count as new, so the first may leave nothing that
  // makes it look known.
  line.hasKey = false
  expect(await feed('voicemail', { audio_b64: 'SUQz' })).toBe('unreadable')
  line.hasKey = true
  expect(await feed('voicemail', { audio_b64: 'SUQz' })).toBe('new')
  expect(row('voicemails')?.audio_path_enc).toContain('SUQz')
})

test('a callback request names a way to call back, and the open one stands for its call', async () => {
  const { getDb } = createTestDatabase()
  const store = createCallbacksStore(getDb)
  const asked: string[] = []
  const process = createCallbackProcessor({
    store,
    open,
    // Keeps the details readable, so the test can parse what was stored.
    encryptDetails: (_practice, json) => Promise.resolve(Buffer.from(json)),
    requested: ({ id }) => void asked.push(id),
    info: () => {},
    warn: () => {},
  })
  const feed = (envelope_id: string, created_at: number, payload: object) => {
    const ciphertext_b64 = JSON.stringify({ type: 'callback_request', call_id: 'c1', ...payload })
    const item = envelopeFromApi(
      { envelope_id, ciphertext_b64, created_at: new Date(created_at).toISOString() },
      'l1',
      0,
    )
    if (!item) throw new Error('no envelope')
    return process(item, context)
  }
  // A blank number and no call leave no way to call back, so the item is answered with null and
  // nobody is notified.
  expect(await feed('none', 1, { caller_phone: '  ', call_id: '' })).toBeNull()
  // The text after the number is split off into `department`. The reason of 600 characters is cut
  // to 499 and an ellipsis, 500 in all.
  await feed('old', 1000, { caller_phone: '503-555-0188 (work), ext. 12', reason: 'x'.repeat(600) })
  await feed('new', 80_000_000, { caller_email: 'a@example.com' })
  // Also one of a weekend with the computer off.
  expect(asked).toEqual(['old', 'new'])
  expect(store.get('old')).toMatchObject({ callerPhone: '503-555-0188', department: '(work), ext. 12' })
  expect(JSON.parse(String(store.get('old')?.detailsEnc))).toMatchObject({ reason: `${'x'.repeat(499)}…` })
  // Only the first marking takes effect, and the second answers false.
  expect([store.markDone('new', 5), store.markDone('new', 6)]).toEqual([true, false])
  // Both requests belong to `c1`. The newer one is done, so the older, still open one stands for
  // the call.
  expect(store.callbacksForCalls(['c1', 'c2']).get('c1')?.id).toBe('old')

  // What the caller said no longer decrypts, and is read again.
  store.dropDetails('new')
  await feed('new', 1000, { caller_email: 'a@example.com' })
  // Reading the request again restores its details only. The done mark of 5 and the first
  // `createdAt` stay, although the repeated item says 1000.
  expect(store.get('new')).toMatchObject({ doneAt: 5, createdAt: 80_000_000 })
  expect(String(store.get('new')?.detailsEnc)).toContain('a@example.com')
})
