/*
 * Runs the call manager with the real card logic and card actions, while the service, the page,
 * the history and the clock are faked. setUp wires them up and returns a desk with the moves that
 * can reach a call: signals, invites, dialling, button presses and status reports. The race table
 * plays such moves in awkward orders and compares the call, the history and the refusals at the
 * end. The groups after it look closer at outbound calls, the ringing card and the keypad. Time
 * stands still unless a test advances it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { createCallActions } from '#main/calls/card/callActionsCore.ts'
import { createCallWindow } from '#main/calls/card/callWindowCore.ts'
import type { CardSource } from '#main/calls/card/cardSurface.ts'
import { createCallsStore } from '#main/calls/feed/callsStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { ActiveCall, SipCredentials } from '#shared/calls/calls.ts'

import { createCallManager, type CallManagerDeps } from './callManagerCore.ts'

const [A, B, LINE_NUMBER] = ['+15035550142', '+15035550157', '+15035550110']
const LOGIN: SipCredentials = { sipUsername: 'u', telnyxNumber: LINE_NUMBER, authType: 'token' }
/**
 * Stands for a service that stays silent. The promise is never settled, so code that waits for it
 * has to go on by a time limit or not wait at all.
 */
const never = () => new Promise<never>(() => {})
const after = <T>(ms: number, value: T) => new Promise<T>((resolve) => setTimeout(resolve, ms, value))
/**
 * The async variant also lets waiting promises run, so pass(0) settles finished lookups without
 * moving the clock.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** The manager with the real card logic and actions. The service takes a second to hand out a login. */
function setUp(overrides: Partial<CallManagerDeps> = {}, respond: () => Promise<ServiceAnswer> = never) {
  let source: CardSource | undefined
  const card = createCallWindow((given) => {
    // The fake window draws nothing. Keeping its source lets shown() ask what the card would
    // display at that moment.
    source = given
    return { load: () => {}, send: () => {}, close: () => {} }
  })
  const history: string[] = []
  const toPage = vi.fn<(...values: unknown[]) => void>()
  const request = vi.fn<ApiRequest>(respond)
  const deps = {
    card,
    broadcastCallState: vi.fn<(...values: unknown[]) => void>(),
    // Finished calls and notices of a second caller go into the same list, so a test also checks
    // their order and that there are no others.
    persistCallToHistory: (call: ActiveCall, outcome: string) => void history.push(`${call.remoteNumber} ${outcome}`),
    answeredElsewhere: () => {},
    tellOfSecondCaller: (ring: { fromNumber: string }) => void history.push(`${ring.fromNumber} rings meanwhile`),
    storedScreening: () => null,
    storedTalks: () => [],
    // Only A has a name. A card for B falls back to the number or the screening label.
    contactName: async (number: string) => (number === A ? 'Maya Chen' : null),
    placeOf: () => ({ practice: 'Willow', line: 'Front desk' }),
    showsAs: () => null,
    cachedLineNumber: () => LINE_NUMBER,
    aiCanTake: async () => true,
    // Two line ids steer the rules: “own” has an identity and “silent” must not ring. The desk
    // uses “front” by default, which rings on a signal as well as on an invite.
    ringsByIdentity: (lineId: string) => lineId === 'own',
    shouldRing: (lineId: string) => lineId !== 'silent',
    // The second of delay leaves a gap in which a test can cancel the call or let another one
    // ring.
    fetchSipCredentials: () => after(1000, LOGIN),
    credentialsFor: never,
    emergencyCalls: () => 'allowed' as const,
    reportEmergencyDial: vi.fn<(...values: unknown[]) => void>(),
    production: true,
    locked: () => false,
    // Says that the epoch is still current. A test that returns false here plays a change of
    // practice during the call.
    epochGuard: () => () => true,
    // The fake timers replace Date as well, so durations follow the advanced clock.
    now: () => Date.now(),
    info: vi.fn<(...values: unknown[]) => void>(),
    warn: vi.fn<(...values: unknown[]) => void>(),
    ...overrides,
  }
  const manager = createCallManager(deps)
  const openMainWindow = vi.fn<(...values: unknown[]) => void>()
  // The actions get the same deps as the manager, so an override applies to both.
  const { runCallAction, hangUp } = createCallActions({
    ...deps,
    manager,
    push: { toMain: toPage },
    request,
    openMainWindow,
  })
  const refusals: string[] = []
  // Refusals are collected as text instead of failing the test, so that the steps after a refused
  // call still run and the message can be compared.
  const refused = (error: unknown) => void refusals.push((error as Error).message)

  const desk = {
    manager,
    deps,
    history,
    toPage,
    request,
    refusals,
    openMainWindow,
    shown: () => source?.shown() ?? null,
    press: (action: string, argument?: string) => void runCallAction(action, argument),
    hangUp,
    // The extra fields are spread last, so a test can move an event to another line by passing
    // line_id.
    event: (call_action: string, envelope_id?: string, more = {}) =>
      manager.handleCallEvent({ call_action, line_id: 'front', envelope_id, ...more }),
    signal: (from_number: string, id?: string, more = {}) => desk.event('ring', id, { from_number, ...more }),
    invite(fromNumber: string, serverCallId?: string, lineId = 'front') {
      try {
        // The manager throws synchronously when it refuses an invite, unlike startOutboundCall,
        // whose refusal arrives as a rejected promise.
        manager.handleIncomingCall({ lineId, fromNumber, lineNumber: '', serverCallId })
      } catch (error) {
        refused(error)
      }
    },
    dial: (number: string) => manager.startOutboundCall('front', number, '1 Main St').catch(refused),
    // The shortest way to a conversation: A rings with an id, Answer is pressed and the page
    // reports the call as active. It needs no time to pass, so a race can use it as one step.
    talk() {
      desk.invite(A, 'call_aaaaaa')
      desk.press('answer')
      manager.updateCallStatus('active')
    },
  }
  return desk
}

type Desk = ReturnType<typeof setUp>
interface Race {
  why: string
  /**
   * The arrays in the table only put several steps into one expression, which run from left to
   * right. Awaiting an array doesn't wait for promises inside it, so steps that need time are
   * async and await them one by one.
   */
  steps: (desk: Desk) => unknown
  deps?: Partial<CallManagerDeps>
  /**
   * Only the named fields are compared. Null means that the manager holds no call any more, which
   * differs from a call with the status “ended”.
   */
  call: Partial<ActiveCall> | null
  /**
   * Left out, it means that nothing may have been recorded.
   */
  history?: string[]
  /**
   * Expects exactly one refusal. Without it there must be none.
   */
  busy?: true
}

const ringingA = { status: 'ringing', remoteNumber: A } as const
/**
 * The transfer has an id of its own for the leg, while part_of_call names the AI call that it is
 * filed under. A later event carries the leg's id and must still find the call.
 */
const AI_LEG = { part_of_call: 'call_aiaiai', line_id: 'own' }

// prettier-ignore
const RACES: Race[] = [
  { why: 'signal, then invite: one call', steps: (d) => [d.signal(A, 'call_aaaaaa'), d.invite('Unknown')], call: { ...ringingA, serverCallId: 'call_aaaaaa' } },
  { why: 'invite, then signal: one call with the better number', steps: (d) => [d.invite('Unknown'), d.signal(A, 'call_aaaaaa')], call: { ...ringingA, serverCallId: 'call_aaaaaa' } },
  { why: 'a signal without a number keeps the known one', steps: (d) => [d.invite(A), d.signal('', 'call_aaaaaa')], call: ringingA },
  { why: 'Answer before the invite: the invite joins the call', steps: (d) => [d.signal(A), d.press('answer'), d.invite(A)], call: { status: 'connecting' } },
  { why: 'a second caller changes nothing of the first', steps: (d) => [d.invite(A), d.signal(B, 'call_bbbbbb'), d.invite(B, 'call_bbbbbb')], call: { ...ringingA, serverCallId: null }, history: [`${B} rings meanwhile`], busy: true },
  { why: 'two withheld callers are told apart by their ids', steps: (d) => [d.invite('Unknown', 'call_aaaaaa'), d.invite('Unknown', 'call_bbbbbb')], call: { serverCallId: 'call_aaaaaa' }, busy: true },
  { why: 'the same number on another line is another call', steps: (d) => [d.invite(A), d.invite(A, undefined, 'own')], call: { lineId: 'front' }, busy: true },
  { why: 'a line with an identity rings by its invite only', steps: (d) => d.signal(A, 'call_aaaaaa', { line_id: 'own' }), call: null },
  { why: 'a line that is routed elsewhere does not ring', steps: (d) => d.signal(A, 'call_aaaaaa', { line_id: 'silent' }), call: null },
  { why: 'a colleague answers', steps: (d) => [d.invite(A, 'call_aaaaaa'), d.event('answered', 'call_aaaaaa')], call: { status: 'ended' } },
  { why: 'a colleague answers first', steps: (d) => [d.invite(A, 'call_aaaaaa'), d.press('answer'), d.event('answered', 'call_aaaaaa'), d.manager.updateCallStatus('failed')], call: { status: 'failed' } },
  { why: 'our own answer comes back as an event', steps: (d) => [d.invite(A, 'call_aaaaaa'), d.press('answer'), d.event('answered', 'call_aaaaaa')], call: { status: 'connecting' } },
  { why: 'another call is answered', steps: (d) => [d.invite(A, 'call_aaaaaa'), d.event('answered', 'call_bbbbbb')], call: ringingA },
  { why: 'an event of another line', steps: (d) => [d.invite(A), d.event('missed', undefined, { line_id: 'own' })], call: ringingA },
  { why: 'an event without an id stops a ring', steps: (d) => [d.invite(A), d.event('missed')], call: { status: 'ended' }, history: [`${A} missed`] },
  { why: 'only its own event ends a conversation', steps: (d) => [d.talk(), d.event('missed', 'call_bbbbbb'), d.event('ended'), d.event('voicemail', 'call_aaaaaa')], call: { status: 'active' } },
  { why: 'its own event ends a conversation', steps: (d) => [d.talk(), d.event('ended', 'call_aaaaaa')], call: { status: 'ended' }, history: [`${A} answered`] },
  { why: 'no event or ring touches an outbound call', steps: async (d) => [await d.dial('911'), d.manager.updateCallStatus('ringing'), d.signal(A), d.event('missed'), d.press('answer')], call: { status: 'ringing', remoteNumber: '911' }, history: [`${A} rings meanwhile`] },
  { why: 'an AI transfer is filed under the AI call and ends by its leg', steps: (d) => [d.signal(A, 'call_leg123', AI_LEG), d.invite(A, 'call_leg123', 'own'), d.event('missed', 'call_leg123', AI_LEG)], call: { serverCallId: 'call_aiaiai' }, history: [`${A} ai_handled`] },
  { why: 'an AI transfer whose invite came first', steps: (d) => [d.invite(A, 'call_leg123', 'own'), d.signal(A, 'call_leg123', AI_LEG)], call: { serverCallId: 'call_aiaiai', aiCall: true } },
  { why: 'nobody answers', steps: (d) => [d.invite(A), vi.advanceTimersByTime(120_000)], call: { status: 'ended' }, history: [`${A} missed`] },
  { why: 'the page never hears of the answer', steps: (d) => [d.invite(A), d.press('answer'), vi.advanceTimersByTime(30_000), d.invite(B)], call: { status: 'ringing', remoteNumber: B }, history: [`${A} failed`] },
  { why: 'answered in the last second', steps: (d) => [d.invite(A), vi.advanceTimersByTime(119_000), d.talk(), vi.advanceTimersByTime(5000)], call: { status: 'active', duration: 5 } },
  { why: 'cancelled while the login is fetched', steps: async (d) => [void d.dial(B), d.press('decline'), await pass(1000)], call: { status: 'ended' }, history: [`${B} failed`] },
  { why: 'cancelled while it rings at the other end', steps: async (d) => [void d.dial(B), await pass(1000), d.manager.updateCallStatus('ringing'), d.press('decline')], call: { status: 'ended' }, history: [`${B} missed`] },
  { why: 'a ring replaces an ordinary call that awaits its login', steps: async (d) => [void d.dial(B), d.invite(A), await pass(1000)], call: ringingA },
  { why: 'a ring never replaces a starting 911 call', deps: { cachedLineNumber: () => '' }, steps: async (d) => [void d.dial('911'), d.invite(A), await pass(1000)], call: { status: 'dialing', emergency: '911' }, busy: true },
  { why: '911 ends an unanswered ring', steps: async (d) => [d.invite(A), await d.dial('911')], call: { status: 'dialing', emergency: '911' }, history: [`${A} missed`] },
  { why: '911 does not cut off a conversation', steps: async (d) => [d.talk(), await d.dial('911')], call: { status: 'active' }, busy: true },
  { why: 'an ended call is dropped after three seconds', steps: (d) => [d.talk(), d.press('decline'), d.manager.endCall(), vi.advanceTimersByTime(3000)], call: null, history: [`${A} answered`] },
  { why: 'a sign-out also drops a call that the caller ended', steps: (d) => [d.talk(), d.manager.updateCallStatus('ended'), d.manager.endCall(), vi.advanceTimersByTime(3000)], call: null, history: [`${A} answered`] },
  { why: 'the next call survives those three seconds', steps: (d) => [d.invite(B), d.press('decline'), d.invite(A), vi.advanceTimersByTime(3000)], call: ringingA, history: [`${B} missed`] },
  { why: 'reports about an earlier call are dropped', steps: (d) => [d.talk(), d.manager.updateCallStatus('ended', undefined, 'old'), d.manager.toggleHold('old'), d.manager.toggleMute('old'), d.manager.endCall('old')], call: { status: 'active', muted: false } },
  { why: 'hold does not revive an ended call', steps: (d) => [d.talk(), d.manager.endCall(), d.manager.toggleHold()], call: { status: 'ended' }, history: [`${A} answered`] },
  { why: 'a refused hold is taken back', steps: (d) => [d.talk(), d.manager.toggleHold(), d.manager.updateCallStatus('active')], call: { status: 'active', held: false } },
  { why: 'a call of the last practice leaves no row in the next', deps: { epochGuard: () => () => false }, steps: (d) => [d.talk(), d.manager.endCall()], call: { status: 'ended' } },
  { why: 'a history that cannot be written does not keep the call', deps: { persistCallToHistory: () => { throw new Error('full') } }, steps: (d) => [d.talk(), d.press('decline')], call: { status: 'ended' } },
]

test.each(RACES)('race: $why', async ({ steps, deps, call, history = [], busy }) => {
  const desk = setUp(deps)
  // Steps move the clock themselves where the order depends on it. In the row about the last
  // second, the ring is answered at 119 s and 5 s more pass, so the 120 s limit for ringing goes
  // by. The call must still be active, with a duration of 5 and not 124.
  await steps(desk)
  const active = desk.manager.getActiveCall()
  // Objects may have more fields than expected, but arrays must have the same length, so an extra
  // history row or refusal fails the test.
  expect({ call: active, history: desk.history, refusals: desk.refusals }).toMatchObject({
    call,
    history,
    refusals: busy ? ['A call is already active'] : [],
  })
  // Holds for every row. A failed call still shows its card, so that the reason can be read; an
  // ended or dropped one doesn't.
  expect(desk.shown() !== null, 'a card shows exactly while the call runs').toBe(!!active && active.status !== 'ended')
})

describe('outbound calls', () => {
  // The last column is a part of the message. Both rows about the login resolve at once, so the
  // dial can be awaited without moving the clock. In the last one the fetch reports 403 with the
  // code NO before it returns null, and both must end up in the message.
  test.each<[string, string, Partial<CallManagerDeps>, string]>([
    ['911 in a test build', '911', { production: false }, 'Staging cannot dial 911'],
    [
      'the lifeline on a demo line',
      '+18002738255',
      { emergencyCalls: () => 'blocked_demo' },
      'turned off on this demo',
    ],
    ['an ordinary number while locked', B, { locked: () => true }, 'Unlock Kivo to place a call'],
    ['no answer from the service', B, { fetchSipCredentials: async () => null }, "Couldn't reach Kivo"],
    [
      'a refused login',
      B,
      { fetchSipCredentials: async (_line, { onRefused }) => (onRefused?.(403, { error: { code: 'NO' } }), null) },
      'call_start_failed|403|NO',
    ],
  ])('%s is refused and leaves no card and no history', async (_why, number, deps, words) => {
    const desk = setUp(deps)
    await desk.dial(number)
    // One refusal, no card and an empty history: a call that never started must not look like one
    // that failed.
    expect([desk.refusals, desk.shown(), desk.history]).toEqual([[expect.stringContaining(words)], null, []])
  })

  const TOLL_FREE = '+18005550100'
  test.each<[string, Partial<CallManagerDeps>, Partial<ActiveCall>]>([
    ['a local number', { credentialsFor: async () => LOGIN }, { lineNumber: LINE_NUMBER, emergencyViaLocal: true }],
    ['its own number when the service is silent', {}, { lineNumber: TOLL_FREE, emergencyViaLocal: true }],
    ['no number when none is known', { cachedLineNumber: () => '', fetchSipCredentials: never }, { lineNumber: '' }],
  ])('911 from a locked toll-free line dials within two seconds with %s', async (_why, deps, call) => {
    // The row's deps come last, so the third row replaces the toll-free number with none. By
    // default credentialsFor never settles, which makes the second row wait for a lookup that
    // gives no answer. The line is locked in all three, which would stop an ordinary number.
    const desk = setUp({ cachedLineNumber: () => TOLL_FREE, locked: () => true, ...deps })
    // Not awaited, because the dial goes on only as the clock moves below.
    void desk.dial('911')
    // Checked before any time passes: the note on the card must not wait for the login.
    expect(desk.shown()?.party.note).toContain('Calls to 911 send 1 Main St.')
    await pass(2000)
    expect(desk.manager.getActiveCall()).toMatchObject({ status: 'dialing', ...call })
    expect(desk.deps.reportEmergencyDial).toHaveBeenCalledExactlyOnceWith({ code: '911', lineId: 'front' })
  })

  test('a 911 call that is cancelled while it starts is neither dialled nor reported', async () => {
    const desk = setUp({ cachedLineNumber: () => TOLL_FREE })
    // The promise is kept and awaited after the clock has moved. Awaiting it here would hang,
    // since the lookups run on fake time.
    const started = desk.dial('911')
    desk.press('decline')
    await pass(2000)
    // A cancelled start resolves with the ended call instead of throwing, so it doesn't count as a
    // refusal.
    expect(await started).toMatchObject({ status: 'ended' })
    expect(desk.deps.reportEmergencyDial).not.toHaveBeenCalled()
  })

  test('a failure stays on the card for a moment, but never closes the next call’s card', async () => {
    const desk = setUp()
    await desk.dial('933')
    desk.manager.updateCallStatus('failed', 'No network')
    expect(desk.shown()?.failure).toBe("Couldn't connect the call. No network")
    desk.invite(A)
    // The first failure came at 0 s and A's ring took over the card at once. By 4 s the delayed
    // closing of the first card is over, and A's card must still be there to answer. A's own
    // failure at 4 s then clears its card by 7.5 s.
    await pass(4000)
    desk.press('answer')
    desk.manager.updateCallStatus('failed')
    expect(desk.shown()).toMatchObject({ view: 'inbound', failure: "Couldn't connect the call" })
    await pass(3500)
    expect(desk.shown()).toBeNull()
  })
})

describe('the ringing card', () => {
  const screening = { label: 'New clients', whisper: true }

  test('offers Answer once the page has the invite', () => {
    const desk = setUp()
    desk.signal(A)
    const before = desk.shown()?.answerable
    desk.invite(A)
    expect([before, desk.shown()?.answerable]).toEqual([false, true])
  })

  test('a lock during a call takes the name off it until the unlock', async () => {
    let locked = false
    const desk = setUp({ locked: () => locked })
    desk.signal(A)
    for (const [now, title] of [
      [true, '(503) 555-0142'],
      [false, 'Maya Chen'],
    ] as const) {
      // In the first round this lets the name arrive before the lock, so the lock has to take away
      // a name that is already there.
      await pass(0)
      locked = now
      // Changing the flag alone tells nobody. The manager reads the lock again when this is
      // called.
      desk.manager.updatePrivacy()
      expect(desk.shown()?.party).toMatchObject({ title, contactable: !now })
    }
  })

  test('while locked it shows neither name nor screening, and leads nowhere', async () => {
    const desk = setUp({ locked: () => true })
    desk.signal(A, 'call_aaaaaa', { screening })
    // The repeated signal must not bring in what the first one held back, and the three seconds
    // after it give late lookups time to finish.
    desk.signal(A, 'call_aaaaaa', { screening })
    await pass(3000)
    desk.press('contact')
    expect(desk.shown()?.party).toMatchObject({ title: '(503) 555-0142', whisper: '', contactable: false })
    expect(desk.openMainWindow).not.toHaveBeenCalled()
  })

  test('a name that is found late never lands on the next caller’s card', async () => {
    const desk = setUp({ contactName: (number) => after(500, number === A ? 'Maya Chen' : null) })
    desk.invite(A)
    desk.press('decline')
    desk.invite(B)
    // Both lookups began at the same moment and end now. The one for A finds a name while B's card
    // is showing, and the one for B finds none.
    await pass(500)
    expect(desk.shown()?.party.title).toBe('(503) 555-0157')
  })

  test('screening comes from the earlier signal or, later, from the call log', async () => {
    const desk = setUp()
    // This line doesn't ring by signal, but the screening that came with the signal is kept and
    // joins the invite with the same id.
    desk.signal(B, 'call_bbbbbb', { screening, line_id: 'own' })
    desk.invite(B, 'call_bbbbbb', 'own')
    expect(desk.shown()?.party).toMatchObject({ title: 'New clients', screened: true })

    const stored = { action: 'ring', seconds: 3, category_id: null, label: 'Other providers' } as const
    const late = setUp({
      storedScreening: vi.fn<CallManagerDeps['storedScreening']>().mockReturnValueOnce(null).mockReturnValue(stored),
    })
    late.invite(B, 'call_bbbbbb')
    // The first look into the call log gives null and later ones the stored row. The label can
    // therefore only appear if the log is asked again within these 2.5 seconds.
    await pass(2500)
    expect(late.shown()?.party.title).toBe('Other providers')
  })

  test('Decline and Voicemail end the ring on a dead network, and only Decline hangs up', async () => {
    const desk = setUp()
    desk.invite(A)
    desk.press('voicemail')
    // The request never gets an answer here. That the next invite is accepted shows that the ring
    // ended without waiting for one.
    await pass(2000)
    desk.invite(B)
    desk.press('decline')
    expect(desk.history).toEqual([`${A} missed`, `${B} missed`])
    expect(desk.request.mock.calls.map(([path]) => path)).toEqual([
      '/lines/front/calls/voicemail',
      '/lines/front/calls/hangup',
    ])
    // The page is told once, for B's call. Voicemail leaves the page alone, because only the
    // service acts on the caller then. The ended call can still be read, as it is dropped only
    // after three seconds.
    expect(desk.toPage.mock.calls).toEqual([['call:hangup-webrtc', desk.manager.getActiveCall()?.id]])
  })

  test.each([
    { button: 'decline', duringTalk: 0 },
    { button: 'voicemail', duringTalk: 1 },
  ])(
    'a press on “$button” never reaches another call on the line, which the service could take for the one that is meant',
    async ({ button, duringTalk }) => {
      const desk = setUp({}, async () => ({ status: 200, outcome: 'done', data: null }))
      const pressFor = async (caller: string, id: string) => {
        // Forgets the requests of earlier presses, so the count belongs to this press alone. Send
        // to AI is left out of it below.
        desk.request.mockClear()
        desk.invite(caller, id)
        desk.press(button)
        await pass(0)
        return desk.request.mock.calls.filter(([path]) => !path.endsWith('send-to-ai')).length
      }
      desk.signal(B, 'call_bbbbbb')
      desk.event('ring', 'call_aaaaaa')
      // Two calls now ring on the line, B's and one without a number. The service could pick the
      // wrong one, so neither button sends a request.
      expect(await pressFor(B, 'call_bbbbbb')).toBe(0)
      desk.event('answered', 'call_aaaaaa')
      // The other call has become a conversation. Decline still holds back, as a hang-up could cut
      // it off, while Voicemail may go out again.
      expect(await pressFor(B, 'call_bbbbbb')).toBe(duringTalk)
      desk.event('ended', 'call_aaaaaa')
      // With the other call over, B's is the only one left and both buttons send their request.
      expect(await pressFor(B, 'call_bbbbbb')).toBe(1)
    },
  )

  test.each([
    { outcome: 'ringing', duration_s: 0, hangsUp: 0 },
    { outcome: 'answered', duration_s: 0, hangsUp: 0 },
    { outcome: 'answered', duration_s: 150, hangsUp: 1 },
  ])(
    '“Decline” cuts nobody off who was called from another device, which no event tells: $outcome, $duration_s s',
    ({ hangsUp, ...row }) => {
      // The real store on a test database supplies the talks, so the test also covers how a saved
      // row is read back as a conversation that may still be running.
      const calls = createCallsStore(createTestDatabase().getDb)
      const numbers = { from_number: LINE_NUMBER, to_number: B }
      const call = { id: 'call_bbbbbb', line_id: 'front', direction: 'outbound', created_at: Date.now() }
      calls.saveLog({ ...call, ...numbers, ...row }, true)
      const desk = setUp({ storedTalks: calls.talksOn })
      desk.invite(A, 'call_aaaaaa')
      desk.press('decline')
      // A row that rings or was answered with no duration may still be a running talk, so nothing
      // is sent. With 150 s it is finished, and the hang-up goes out once.
      expect(desk.request.mock.calls.filter(([path]) => path.endsWith('hangup'))).toHaveLength(hangsUp)
    },
  )

  test('a client whose call has lost its page isn’t left on a silent line while a colleague talks on the same line', () => {
    const desk = setUp()
    desk.talk()
    desk.event('answered', 'call_bbbbbb')
    // The same colleague's talk would make Decline hold back its request. Without a page nothing
    // else can end this call, so here the hang-up is sent all the same.
    desk.hangUp(desk.manager.getActiveCall() as ActiveCall, { hasPage: false })
    expect(desk.request.mock.calls.map(([path]) => path)).toEqual(['/lines/front/calls/hangup'])
  })

  test.each([
    {
      why: 'accepted',
      answer: { status: 200, outcome: 'done', data: { ok: true } },
      offered: undefined,
      outcome: 'ai_handled',
    },
    { why: 'refused', answer: { status: 409, outcome: 'refused', data: null }, offered: false, outcome: 'missed' },
  ] as const)('Send to AI, $why', async ({ answer, offered, outcome }) => {
    const desk = setUp({}, async () => answer)
    desk.invite(A)
    // Lets the question whether the AI can take the call be answered, since the offer appears only
    // after that.
    await pass(0)
    expect(desk.shown()?.aiOffered).toBe(true)
    desk.press('send-to-ai')
    await pass(0)
    expect(desk.shown()?.aiOffered).toBe(offered)
    // The service reports the call as missed in both cases. After an accepted transfer it must
    // still be filed as handled by the AI, and in neither case may there be a second row.
    desk.event('missed')
    expect(desk.history).toEqual([`${A} ${outcome}`])
  })
})

test('keypad digits reach the page only during a conversation, and never the log', () => {
  const desk = setUp()
  desk.talk()
  // Drops what answering the call may have sent, so that only keypad messages are compared.
  desk.toPage.mockClear()
  for (const key of ['#', 'A']) desk.press('dtmf', key)
  desk.manager.toggleHold()
  desk.press('dtmf', '*')
  // Of three presses one gets through: “A” is refused as a key, and “*” comes while the call is on
  // hold.
  expect(desk.toPage.mock.calls).toEqual([['call:dtmf', { digit: '#', callId: desk.manager.getActiveCall()?.id }]])
  // Searches everything logged as info, whatever the field, because callers may type codes or card
  // numbers on the keypad.
  expect(JSON.stringify(vi.mocked(desk.deps.info).mock.calls)).not.toMatch(/[#*]/)
})
