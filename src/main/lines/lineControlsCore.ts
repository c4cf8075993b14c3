/*
 * Builds the calls that read and change a line's settings at the service, such as its owner,
 * closure, ringing, 911 address and forwarding, along with the person's pauses and the practice's
 * hours. The usual path checks the session, sends the request, takes the body or throws, and lets
 * a record reader shape the result. Adding an emergency address and setting the caller ID name
 * hand a refusal back as a value instead, and the identity and onboarding reads give null when
 * they fail. No state is held here; an attempt whose answer was lost is left to unsettled.
 */
import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import type { LinesStore } from '#main/core/database/linesStore.ts'
import {
  NO_SESSION_ANSWER,
  refusalOf,
  type Refusal,
  type ServiceAnswer,
  type ServiceCall,
} from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import type { CloseLine, EmergencyAddressInput, LineOwner, ServerLine } from '#shared/lines/lines.ts'
import { practiceHoursOf } from '#shared/lines/practiceHours.ts'
import { errorIn, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import {
  emergencyAddressesFromApi,
  emergencyAddressFromApi,
  forwardingCheckFromApi,
  myCallsFromApi,
  ringingFromApi,
  suggestedFromApi,
} from './lineControlRecords.ts'
import { serverLine, serverLines } from './lineRecords.ts'
import { refuseCircle } from './refuseCircle.ts'

/**
 * Pick narrows the store and unsettled to the one method of each that is used, so a test can pass
 * plain objects.
 */
export interface LineControlsDeps extends AskDeps {
  unsettled: Pick<typeof unsettled, 'send'>
  store: Pick<LinesStore, 'get'>
  /** Reads again what calls show of the practice and its lines. */
  refreshPlace: () => Promise<void>
}

/** A line's everyday controls, which the lines screens change directly at the service. */
export function createLineControls({ request, requireSession, unsettled, store, refreshPlace }: LineControlsDeps) {
  // The session check comes first, so without a session nothing is sent.
  async function signedIn(path: string, call?: ServiceCall): Promise<ServiceAnswer> {
    await requireSignIn()
    return request(path, call)
  }

  async function requireSignIn(): Promise<void> {
    // Replaces whatever reason requireSession gave, so callers see one fixed message.
    await requireSession().catch(() => {
      throw new Error('Not signed in')
    })
  }

  /** A change that is answered without a body was probably made. */
  const ask = async (path: string, call?: ServiceCall) =>
    bodyOf(await signedIn(path, call && { ...call, usable: (data) => data !== null }))
  // Putting the same value twice ends in the same state, so a PUT is marked repeatable. A POST is
  // not, since a second one could act twice.
  const put = (path: string, body: unknown) => ask(path, { method: 'PUT', body, repeatable: true })
  const post = (path: string, body: unknown) => ask(path, { method: 'POST', body })

  /** Null from a service that doesn't have the feature. */
  async function askIfThere<T>(path: string, read: (body: unknown) => T): Promise<T | null> {
    const answer = await signedIn(path)
    // The 404 has to be tested before bodyOf, which would throw on it. This is also why the
    // function uses signedIn and not ask.
    return answer.status === 404 ? null : read(bodyOf(answer))
  }

  // unsettled.send gets what identifies the attempt, the body, the request itself and a look-up.
  // When the same address is asked for again after a lost answer, the look-up can find it in the
  // list, which spares a second POST.
  async function addEmergencyAddress(address: EmergencyAddressInput, makeDefault: boolean) {
    await requireSignIn()
    const answer = await unsettled.send(
      { operation: 'add_emergency_address', target: 'practice', content: { address, makeDefault } },
      () => ({ address, make_default: makeDefault }),
      ({ body }) =>
        request('/practice/emergency-addresses', {
          method: 'POST',
          body,
          // A success that names no readable address doesn't count as done, because there would be
          // no id to return.
          usable: (data) => emergencyAddressFromApi(recordOf(data).address) !== null,
        }),
      () => findEmergencyAddress(address, makeDefault),
    )
    // The POST and the look-up both put the address under data.address, so one reader serves both.
    const added = answer.outcome === 'done' ? emergencyAddressFromApi(recordOf(answer.data).address) : null
    if (added) return { ok: true as const, address: added }
    const { suggested } = errorIn(answer.data)
    return {
      ok: false as const,
      code: refusalOf(answer).code,
      message: wordsOf(answer),
      suggested: suggestedFromApi(suggested),
    }
  }

  // The list gives each address as a single text, so the match is by content: street, extension
  // and postal code, trimmed and lower-cased, must each occur in it. '1 Main', '' and '97301'
  // match '1 Main, Salem 97301', as an empty part occurs in any text. If the address was to become
  // the default, it must also be the default now.
  async function findEmergencyAddress(
    wanted: EmergencyAddressInput,
    asDefault: boolean,
  ): Promise<ServiceAnswer | null> {
    const { addresses, default_id } = emergencyAddressesFromApi(await ask('/practice/emergency-addresses'))
    const parts = [wanted.street_address, wanted.extended_address, wanted.postal_code].map((part) =>
      textOf(part).trim().toLowerCase(),
    )
    const address = addresses.find(
      ({ id, text }) => parts.every((part) => text.toLowerCase().includes(part)) && (!asDefault || id === default_id),
    )
    // Shaped like a done answer, so the caller handles a found address as if the POST had just
    // returned it.
    return address ? { status: 200, outcome: 'done', data: { address } } : null
  }

  // A missing session and a refused request both come back as a Refusal value, but an id that
  // linePath won't accept still rejects.
  async function setCallerIdName(
    id: string,
    name: string | null,
  ): Promise<{ ok: true; line: ServerLine | null } | Refusal> {
    const path = linePath(id)
    if (!(await requireSession().catch(() => null))) return refusalOf(NO_SESSION_ANSWER)
    const call = { method: 'PATCH', body: { caller_id_name_override: name }, repeatable: true }
    const answer = await request(path, call)
    if (answer.outcome !== 'done') return refusalOf(answer)
    // Not awaited, so the new name is returned without waiting for the refresh.
    void refreshPlace()
    return { ok: true, line: serverLine(recordOf(answer.data).data) }
  }

  /** Whether the identity check that numbers may need is done, and whose it is. */
  async function practiceIdentity() {
    const practices = await request('/practice/identity')
    // A 404 marks an older service, which is asked at the onboarding path instead; source then
    // says 'self' and not 'practice'.
    const isOlder = practices.status === 404
    const answer = isOlder ? await request('/onboarding/identity') : practices
    if (answer.outcome !== 'done' || !answer.data) return null
    const { enabled: on, status, numbers_allowed: allowed } = recordOf(answer.data)
    // A check that is off holds nothing up: status becomes null and numbers_allowed true, whatever
    // else was sent. With the check on, only a literal true allows numbers.
    const enabled = on === true
    return {
      enabled,
      status: enabled ? (textOrNull(status) ?? 'not_started') : null,
      numbers_allowed: !enabled || allowed === true,
      source: isOlder ? ('self' as const) : ('practice' as const),
    }
  }

  /** Null leaves the first-run list to work the steps out itself. */
  async function onboardingState() {
    const { outcome, data } = await request('/onboarding/state')
    const state = recordOf(data)
    // An empty list of steps is passed on; one that is missing or not an array gives null even if
    // the request succeeded.
    if (outcome !== 'done' || !Array.isArray(state.steps)) return null
    return {
      role: textOrNull(state.role),
      practice_id: textOrNull(state.practice_id),
      steps: listOf(state.steps),
      next: textOrNull(state.next),
      next_surface: textOrNull(state.next_surface),
      complete: state.complete === true,
    }
  }

  return {
    all: async () => serverLines(await ask('/lines')),
    hours: () => askIfThere('/practice/hours', (body) => ({ hours: practiceHoursOf(recordOf(body).hours) })),
    setHours: (hours: unknown) => put('/practice/hours', { hours }),
    close: async (id: string, body: CloseLine) => {
      // Has to run before the POST, since a rejection here is what keeps the closure from being
      // sent. A forward_to in body overrides the null default, which is meant for this check
      // alone: the POST sends body as it came.
      await refuseCircle({ request, store }, id, { closure: { forward_to: null, ...body } })
      return post(linePath(id, '/close'), body)
    },
    reopen: (id: string) => post(linePath(id, '/reopen'), {}),
    setOwner: (id: string, owner: LineOwner) =>
      ask(linePath(id), { method: 'PATCH', body: { owner }, repeatable: true }),
    setCallerIdName,
    ringing: (id: string) => askIfThere(linePath(id, '/ringing'), ringingFromApi),
    setDeviceRings: (id: string, deviceId: string, rings: boolean) =>
      put(linePath(id, '/ringing/me'), { device_id: deviceId, rings }),

    myCalls: () => askIfThere('/me/calls', myCallsFromApi),
    // Undefined and 0 both send an empty body, which names no length.
    pause: async (hours?: number) => myCallsFromApi(await put('/me/calls/pause', hours ? { hours } : {})),
    resume: async () => myCallsFromApi(await ask('/me/calls/pause', { method: 'DELETE' })),
    setPauseHours: async (hours: number) => myCallsFromApi(await put('/me/calls/settings', { pause_hours: hours })),

    emergencyAddresses: () => askIfThere('/practice/emergency-addresses', emergencyAddressesFromApi),
    addEmergencyAddress,
    /** Null puts the line on the practice's own address again. */
    setLineEmergency: (id: string, addressId: string | null) =>
      put(linePath(id, '/emergency-address'), { address_id: addressId }),
    acknowledgeE911: async (version: string) => {
      const body = await post('/practice/emergency-acknowledgment', { advisory_version: version })
      return { acknowledged: recordOf(body).acknowledged === true }
    },

    setForwardedFrom: (id: string, number: string | null) => put(linePath(id, '/forwarded-from'), { number }),
    // Returns the id that forwardingCheck needs to read the same check later.
    startForwardingCheck: async (id: string) =>
      forwardingCheckFromApi(await post(linePath(id, '/forwarding-check'), {})),
    forwardingCheck: async (id: string, checkId: string) =>
      forwardingCheckFromApi(await ask(linePath(id, `/forwarding-check/${idInPath(checkId)}`))),

    practiceIdentity,
    onboardingState,
  }
}

/** The service's error message, if it has one. */
function wordsOf(answer: ServiceAnswer): string {
  // An unknown outcome below 400, such as a 200 with an empty body, would be misleading as 'HTTP
  // 200', so it gets a sentence of its own. A message from the service takes precedence over both
  // texts.
  const lost = answer.outcome === 'unknown' && answer.status < 400
  const otherwise = lost ? 'Kivo can’t tell if this was saved. Check before you try again.' : `HTTP ${answer.status}`
  return textOrNull(errorIn(answer.data).message) ?? otherwise
}

/**
 * Gives the body of a done answer and throws for the rest. A 409 with the message 'Come back
 * later' throws just those words, while a 500 throws a coded error that keeps its status and code.
 */
function bodyOf(answer: ServiceAnswer): unknown {
  // The screens have their own message for a lost response, and for one from a service that is down.
  if (answer.outcome === 'unknown') throw asApiError('line_controls_failed', answer)
  if (answer.outcome !== 'done') throw new Error(wordsOf(answer))
  return answer.data
}
