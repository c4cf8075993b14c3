// Connects the practice's computers with outside phones. The audio goes directly between the two browsers.
import { randomUUID } from 'node:crypto'

import { samePhone } from '#shared/clients/phone.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { hangsUpBlocked } from '#standin/calls/history/blockedCalls.ts'
import { leaveVoicemail, logCall } from '#standin/calls/history/callLogs.ts'
import { ringsOn, routeNow } from '#standin/lineControls.ts'
import { lineRecords, type Line } from '#standin/lines.ts'
import { fullName, type World } from '#standin/world.ts'

import { tell, type CallRequest, type Computer, type ComputerEvents, type SwitchFaults } from './computers.ts'

const RING_MS = 45_000

/** An open phone page. */
export interface Phone {
  /** Empty for a withheld number. */
  number: string
  send: (message: { type: string; [field: string]: unknown }) => void
}

/**
 * In `calls` from `begin` until `end`. It rings while `answeredAt` is null and is connected once
 * that is set; no other status is kept.
 */
export interface Call {
  id: string
  line: Line
  direction: 'inbound' | 'outbound'
  /** The outside number. */
  number: string
  offer: string
  phone: Phone | null
  /** By the SDK's call id. Every computer that rings has a leg; one that answers has the only one. */
  legs: Map<string, Computer>
  startedAt: number
  answeredAt: number | null
  /** Who answered or placed it. */
  sub: string | null
  timeout: NodeJS.Timeout
}

/** Named as in the `call_event` frames. */
export type Ending = 'ended' | 'missed' | 'declined' | 'voicemail' | 'ai'

export function createExchange(world: World, online: () => Computer[], faults: SwitchFaults) {
  const calls = new Set<Call>()
  const phones = new Set<Phone>()
  /** Every invite that a computer sent, also one that was refused. */
  const dialled: { lineId: string; from: string; to: string }[] = []
  /** The call that each person last hung up, until the service hears of it or a moment has passed. */
  const lastBye = new Map<string, { call: Call; at: number }>()

  const callOf = (phone: Phone) => [...calls].find((call) => call.phone === phone)

  function announce({ id, line }: Call, call_action: string, more: object = {}) {
    const frame = { type: 'envelope:new', content_type: 'call_event', line_id: line.id, envelope_id: id, call_action }
    for (const sub of line.members) world.signal({ ...frame, ...more }, { practiceId: line.practiceId, sub })
  }

  // `logCall` updates the row when it gets a known id, so each stage of a call passes the same id
  // and start.
  const rowOf = ({ id, number: phone, startedAt }: Call) => ({ id, phone, at: new Date(startedAt).toISOString() })

  /** The row is there while the phones ring, and changes with the call. */
  function log(call: Call, outcome: string) {
    const person = world.records.people.find(({ sub }) => sub === call.sub)
    logCall(world, call.line.id, {
      ...rowOf(call),
      direction: call.direction,
      outcome,
      duration_s: call.answeredAt ? Math.floor((world.now() - call.answeredAt) / 1000) : 0,
      ...(person && { answeredBy: fullName(person) }),
    })
  }

  function begin(given: Pick<Call, 'line' | 'direction' | 'number' | 'offer' | 'phone' | 'sub'>): Call {
    // The callback names `call` before it is declared. That works because a timer fires after this
    // function has finished.
    const timeout = setTimeout(() => end(call, given.direction === 'inbound' ? 'voicemail' : 'missed'), RING_MS).unref()
    const call = {
      ...given,
      id: `call_${randomUUID()}`,
      legs: new Map(),
      startedAt: world.now(),
      answeredAt: null,
      timeout,
    }
    calls.add(call)
    log(call, 'ringing')
    return call
  }

  // Each leg is deleted before its computer is told. A "bye" that comes back then finds no call
  // and gets an empty result.
  function dropLegs({ legs }: Call, cause: string, except?: string) {
    for (const [callID, computer] of legs) {
      if (callID === except) continue
      legs.delete(callID)
      tell(computer, 'bye', { callID, cause, causeCode: 16 })
    }
  }

  // An outbound call keeps the `sub` of whoever placed it. For an inbound one the answering
  // computer's is passed in, and from then on `callAt` finds the call by it.
  function connect(call: Call, sub = call.sub) {
    Object.assign(call, { answeredAt: world.now(), sub })
    clearTimeout(call.timeout)
    log(call, 'answered')
  }

  function end(call: Call, how: Ending) {
    // The timer, a computer, the phone page and the service can each end a call. The first to come
    // removes it and later ones stop here, so it is logged and announced as over once.
    if (!calls.delete(call)) return
    clearTimeout(call.timeout)
    dropLegs(call, 'NORMAL_CLEARING')
    call.phone?.send({ type: 'ended', how })
    announce(call, how)

    // `leaveVoicemail` writes the row itself and adds the audio. Otherwise an answered call stays
    // 'answered', and 'declined' is logged as 'missed', though it is announced as declined.
    if (how === 'voicemail') leaveVoicemail(world, call.line.id, rowOf(call))
    else log(call, call.answeredAt ? 'answered' : how === 'ai' ? 'ai_handled' : 'missed')
  }

  const hangUp = (call: Call, unanswered: Ending = 'missed') => end(call, call.answeredAt ? 'ended' : unanswered)

  function invite(call: Call, computer: Computer) {
    const { lineId, emergency, deviceId, sub } = computer.login
    const rings = call.direction === 'inbound' && !call.answeredAt && lineId === call.line.id && !emergency
    // A computer that has a leg is passed over, since registering again runs this for each open
    // call.
    if (!rings || [...call.legs.values()].includes(computer)) return
    // A shared login has no device, so it rings without asking `ringsOn`.
    if (deviceId && !ringsOn(world, lineId, sub, deviceId)) return
    const callID = randomUUID()
    // Set before the invite goes out, because `onRequest` finds the call by this leg when the
    // answer comes.
    call.legs.set(callID, computer)
    tell(computer, 'invite', {
      callID,
      sdp: call.offer,
      caller_id_name: '',
      caller_id_number: call.number,
      callee_id_name: '',
      callee_id_number: call.line.number,
      client_state: Buffer.from(JSON.stringify({ call_log_id: call.id })).toString('base64'),
      dialogParams: { custom_headers: [{ name: 'X-Kivo-Decline', value: `${call.id}.${randomUUID()}` }] },
    })
  }

  function callIn(phone: Phone, to: string, offer: string) {
    const line = lineRecords(world).find(({ number }) => number === to)
    if (!line || hangsUpBlocked(world, line.id, phone.number)) return phone.send({ type: 'ended', how: 'declined' })
    const { mode } = routeNow(world, line)
    // Returns before `begin`, so a forwarded call gets no row here.
    if (mode === 'forward') return phone.send({ type: 'ended', how: 'forwarded' })
    const call = begin({ line, direction: 'inbound', number: phone.number, offer, phone, sub: null })
    // The call is begun even if nothing rings, so that it gets a row. `end` then settles it at
    // once, as 'missed' where voicemail is turned off.
    if (mode !== 'ring')
      return end(call, mode === 'voicemail' && line.fields?.voicemail_enabled === false ? 'missed' : mode)
    const rule = line.fields?.forwarding_rule
    // No rule means 'both', and a rule without `ring_targets` means 'mobile'.
    const ring_targets = rule ? (recordOf(rule).ring_targets ?? 'mobile') : 'both'
    announce(call, 'ring', { from_number: phone.number, to_number: line.number, ring_targets })
    for (const computer of online()) invite(call, computer)
  }

  /** The phone with that number rings; without one, any that is free, so that one page can play everybody. */
  function ringPhones() {
    // Runs when a computer dials and when a page opens, so a call placed with no free page waits
    // for the next one.
    for (const call of calls) {
      if (call.phone) continue
      // Worked out anew for each call, because the last round may have taken a phone. With two
      // waiting calls and one page, the second call stays without.
      const free = [...phones].filter((phone) => !callOf(phone))
      call.phone =
        free.find(({ number }) => number === call.number || samePhone(number, call.number)) ?? free[0] ?? null
      const from = [...call.legs.values()][0]?.login.number
      call.phone?.send({ type: 'ringing', from, to: call.number, sdp: call.offer })
    }
  }

  function callOut(computer: Computer, { legId, params }: CallRequest) {
    const { lineId, number, sub } = computer.login
    const [from, to] = [textOf(params.caller_id_number), textOf(params.destination_number)]
    dialled.push({ lineId, from, to })
    const line = lineRecords(world).find(({ id }) => id === lineId)
    if (!line || from !== number) return null
    const call = begin({ line, direction: 'outbound', number: to, offer: textOf(params.sdp), phone: null, sub })
    call.legs.set(legId, computer)
    // Waits until the reply with 'CALL CREATED' has been sent, so the SDK hears of the call before
    // it rings. The call may have ended by then.
    setImmediate(() => {
      if (calls.has(call)) tell(computer, 'ringing', { callID: legId })
      ringPhones()
    })
    return { message: 'CALL CREATED', callID: legId }
  }

  // While others still ring, one computer's refusal just removes its leg: of three, the first two
  // leave and the third ends the call as declined. An answered call has one leg, so leaving it
  // ends the call, and `hangUp` makes that 'ended'.
  function leave(call: Call, legId: string) {
    call.legs.delete(legId)
    if (call.legs.size === 0) hangUp(call, call.direction === 'inbound' ? 'declined' : 'missed')
  }

  const computerEvents: ComputerEvents = {
    onRequest(computer, request) {
      const { method, legId, params } = request
      if (method === 'invite') return callOut(computer, request)
      const call = [...calls].find(({ legs }) => legs.get(legId) === computer)
      // A "bye" for a call that is already over succeeds; other requests are refused.
      if (!call) return method === 'bye' ? {} : null

      if (method === 'answer') {
        connect(call, computer.login.sub)
        // Keeps the answering leg as the only one, so its later "bye" empties `legs` and ends the
        // call.
        dropLegs(call, 'PICKED_OFF', legId)
        call.phone?.send({ type: 'answered', sdp: params.sdp })
        announce(call, 'answered')
      } else if (method === 'bye') {
        if (call.direction === 'inbound') lastBye.set(computer.login.sub, { call, at: Date.now() })
        leave(call, legId)
      } else if (method === 'info') call.phone?.send({ type: 'digit', digit: params.dtmf })
      else if (method === 'modify') {
        if (faults.refusesHold || (params.action !== 'hold' && params.action !== 'unhold')) return null
        call.phone?.send({ type: 'held', held: params.action === 'hold' })
        return { callID: legId, action: params.action, holdState: params.action === 'hold' ? 'held' : 'active' }
      }
      return {}
    },
    onRegistered(computer) {
      // A computer that registers late joins the calls still ringing on its line; `invite` leaves
      // out the rest.
      for (const call of calls) invite(call, computer)
    },
    onGone(computer) {
      // Comes once the time to reattach is over, so a short loss of the socket keeps the legs.
      for (const call of calls) for (const [legId, owner] of call.legs) if (owner === computer) leave(call, legId)
    },
    legsOf: (computer) =>
      [...calls].flatMap(({ legs }) => [...legs.keys()].filter((legId) => legs.get(legId) === computer)),
  }

  function onPhoneMessage(phone: Phone, { type, to, sdp }: Record<string, unknown>) {
    const call = callOf(phone)
    if (type === 'call' && !call) callIn(phone, textOf(to), textOf(sdp))
    if (type === 'hangup' && call) hangUp(call)
    if (type === 'answer' && call?.direction === 'outbound') {
      connect(call)
      for (const [callID, computer] of call.legs) tell(computer, 'answer', { callID, sdp })
    }
  }

  /** The service's requests name only the line: they mean the person's own call there, else the oldest that rings. */
  function callAt(line: Line, sub: string): Call | undefined {
    const onLine = [...calls].filter((call) => call.line.id === line.id)
    return onLine.find((call) => call.sub === sub) ?? onLine.find((call) => call.sub === null)
  }

  return {
    computerEvents,
    onPhoneMessage,
    callAt,
    end,
    dialled,
    ringing: () => [...calls].filter(({ direction, answeredAt }) => direction === 'inbound' && !answeredAt).length,
    addPhone(phone: Phone) {
      phones.add(phone)
      ringPhones()
    },
    removePhone(phone: Phone) {
      phones.delete(phone)
      onPhoneMessage(phone, { type: 'hangup' })
    },
    /** This request races with the computer's own "bye", and must not take the next caller. */
    hangUpFor(line: Line, sub: string) {
      const bye = lastBye.get(sub)
      lastBye.delete(sub)
      // Say a person hangs up and the request arrives 1200 ms later. `callAt` could by now return
      // the next caller, so within 3000 ms the remembered call is used. If it is over, `end` does
      // nothing; if other computers still ring, they stop. The entry in `lastBye` is already
      // deleted, so it serves once.
      const call = bye?.call.line.id === line.id && Date.now() - bye.at < 3000 ? bye.call : callAt(line, sub)
      if (call) hangUp(call, 'declined')
    },
    // Drops the calls without telling the phones or computers and without writing rows.
    close() {
      for (const call of calls) clearTimeout(call.timeout)
      calls.clear()
    },
  }
}
