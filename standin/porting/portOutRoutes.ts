/*
 * Builds the route table for moving numbers away: requests are listed and answered here, and
 * admins get the account details, a statement and the transfer PIN. Handlers sit inside wrappers
 * that run from the outside in: the sign-in gives the caller, then come the admin check, the fresh
 * sign-in where it is asked for, and the search for the number. Each wrapper can refuse before the
 * inner handler runs. The state is the practice's record from portOutsOf, which handlers change in
 * place; an answer goes through setPortOut so that lines and fax numbers show it too.
 */
import { formatPhone } from '#shared/clients/phone.ts'
import { oneOf, recordOf, textOf } from '#shared/values/read.ts'
import { pdfOf } from '#standin/fax/faxPdfs.ts'
import { faxOf } from '#standin/fax/faxRecords.ts'
import { needsFreshSignIn } from '#standin/freshSignIn.ts'
import { isAdmin, lineRecords } from '#standin/lines.ts'
import { footerAddress } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import { fullName, signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

import { numbersOf, portOutsOf, setPortOut } from './portOuts.ts'

/** Requests to move a number away, and what the practice gives the new provider. */
export function portOutRoutes(world: World): Routes {
  const asAdmin = (handler: (request: Request, caller: Caller) => Answer | Promise<Answer>): Handler =>
    signedIn(world, (request, caller) =>
      isAdmin(world, caller)
        ? handler(request, caller)
        : refuse(403, 'ADMIN_REQUIRED', {}, 'Only owners and admins can do this.'),
    )

  // The admin check comes first, so a caller who isn't an admin gets ADMIN_REQUIRED and isn't
  // asked to sign in again for nothing.
  const freshly = (handler: (request: Request, caller: Caller) => Answer): Handler =>
    asAdmin((request, caller) =>
      needsFreshSignIn(world, caller)
        ? refuse(403, 'FRESH_SIGN_IN_REQUIRED', {}, 'Sign in again to confirm it’s you.')
        : handler(request, caller),
    )

  // Searches the caller's own practice only, so the id of another practice's request ends in the
  // same 404 as an unknown one.
  const requestOf = ({ params }: Request, { practiceId }: Caller) =>
    portOutsOf(world, practiceId).requests.find(({ id }) => id === params.id)

  // The fax number id wins when both ids are given. When neither is given, line_id is compared
  // with undefined, which no row holds, and the caller gets a 404.
  function numberOf(given: Record<string, unknown>, { practiceId }: Caller) {
    return numbersOf(world, practiceId).find(({ line_id, fax_number_id }) =>
      given.fax_number_id ? fax_number_id === given.fax_number_id : line_id === given.line_id,
    )
  }

  // Rows of numbersOf have exactly one of the two ids set, and that one is the key in pins.
  // Setting, deleting and revealing a PIN must all use this key to meet the same entry.
  const idOf = ({ line_id, fax_number_id }: { line_id: string | null; fax_number_id: string | null }) =>
    line_id ?? fax_number_id ?? ''

  const ofNumber =
    (handler: (number: NonNullable<ReturnType<typeof numberOf>>, request: Request, caller: Caller) => Answer) =>
    (request: Request, caller: Caller) => {
      // Query and body are merged so that GET and PUT handlers can share this wrapper; the body
      // wins where both name the same field.
      const number = numberOf({ ...Object.fromEntries(request.query), ...recordOf(request.body) }, caller)
      return number ? handler(number, request, caller) : refuse(404, 'NUMBER_NOT_FOUND', {}, 'This number is gone.')
    }

  function detailsOf(number: NonNullable<ReturnType<typeof numberOf>>, { practiceId }: Caller) {
    const practice = world.records.practices.find(({ id }) => id === practiceId)
    // Lines come before fax numbers in this list, and only active fax numbers are in it. The first
    // entry, told below as the shared billing number, is therefore a voice line whenever the
    // practice has one.
    const all = numbersOf(world, practiceId)
    const pin = portOutsOf(world, practiceId).pins[idOf(number)]
    const holder =
      lineRecords(world).find(({ id }) => id === number.line_id)?.fields ??
      faxOf(world, practiceId).numbers.find(({ id }) => id === number.fax_number_id)
    // The account number is the phone number without its first two characters: +15035550123 gives
    // 5035550123. With a single number, other_numbers is 0 and shared_billing_number is null. The
    // PIN's digits are left out: the details tell only whether and when it was set and shown, and
    // the reveal route gives the PIN itself.
    return {
      kind: number.kind,
      id: idOf(number),
      number: number.number,
      display_name: number.display_name,
      name_on_account: `${practice?.name} LLC`,
      also_known_as: practice?.displayName ?? null,
      service_address: { one_line: footerAddress(world, practiceId) || '1200 SW Willow St, Portland, OR 97205' },
      account_number: number.number.slice(2),
      billing_number: number.number,
      other_numbers: all.length - 1,
      shared_billing_number: all.length > 1 ? all[0]?.number : null,
      pin: {
        enabled: true,
        set: pin !== undefined,
        set_at: pin?.set_at ?? null,
        last_shown_at: pin?.last_shown_at ?? null,
        last_shown_by_name: pin?.last_shown_by_name ?? null,
      },
      port_out: recordOf(holder).port_out ?? null,
    }
  }

  return {
    'GET /port-outs': signedIn(world, (_request, { practiceId }) =>
      ok({ port_outs: portOutsOf(world, practiceId).requests }),
    ),
    'GET /port-outs/moved-away': signedIn(world, (_request, { practiceId }) => {
      const { lines, fax_numbers } = portOutsOf(world, practiceId)
      return ok({ lines, fax_numbers })
    }),
    'GET /port-outs/:id': signedIn(world, (request, caller) => {
      const port_out = requestOf(request, caller)
      return port_out ? ok({ port_out }) : refuse(404, 'PORT_OUT_NOT_FOUND')
    }),
    'POST /port-outs/:id/answer': asAdmin((request, caller) => {
      const port_out = requestOf(request, caller)
      const value = oneOf(['mine', 'not_mine'], recordOf(request.body).answer)
      if (!port_out) return refuse(404, 'PORT_OUT_NOT_FOUND')
      if (!value) return refuse(422, 'INVALID_ANSWER')
      // An answer also moves the stage on from needs_answer, so this check must come before the
      // stage check. Otherwise a second admin would get NOT_PENDING and never learn who answered.
      if (port_out.answer) {
        return refuse(409, 'ALREADY_ANSWERED', {}, `${port_out.answer.by_name} already answered this request.`)
      }
      if (port_out.stage !== 'needs_answer') {
        return refuse(409, 'NOT_PENDING', {}, 'This request isn’t waiting for an answer any more.')
      }
      // Only "not_mine" asks for a fresh sign-in. The check comes last, so nobody has to sign in
      // again for a request that can't be answered anyway.
      if (value === 'not_mine' && needsFreshSignIn(world, caller)) return refuse(403, 'FRESH_SIGN_IN_REQUIRED')
      const answer = { value, by_sub: caller.person.sub, by_name: fullName(caller.person), at: timestamp(world) }
      setPortOut(world, caller.practiceId, port_out, {
        answer,
        stage: value === 'mine' ? 'confirmed' : 'stopping',
      })
      // setPortOut changed this same object, so it already holds the new answer and stage.
      return ok({ port_out })
    }),

    'GET /port-out/details': asAdmin(
      ofNumber((number, _request, caller) => ok({ details: detailsOf(number, caller) })),
    ),
    'GET /port-out/statement': asAdmin(async (request, caller) => {
      // ofNumber takes only handlers that answer at once, and making the PDF is asynchronous, so
      // the number is looked up here by hand, from the query alone.
      const number = numberOf(Object.fromEntries(request.query), caller)
      if (!number) return refuse(404, 'NUMBER_NOT_FOUND', {}, 'This number is gone.')
      const details = detailsOf(number, caller)
      const lines = [
        `Number: ${formatPhone(number.number)}`,
        `Name on the account: ${details.name_on_account}`,
        `Service address: ${details.service_address.one_line}`,
        `Account number: ${details.account_number}`,
      ]
      const body = await pdfOf([['Phone service statement', ...lines]])
      return { status: 200, body, headers: { 'Content-Type': 'application/pdf' } }
    }),
    'PUT /port-out/pin': freshly(
      ofNumber((number, { body }, { practiceId }) => {
        const pin = textOf(recordOf(body).pin)
        // The PIN stays a string from here on, so a leading zero as in 012345 isn't lost.
        if (!/^\d{6}$/.test(pin)) return refuse(422, 'INVALID_PIN')
        // The new entry replaces an earlier PIN as a whole. The "last shown" fields start at null
        // again because nobody has been shown this PIN yet.
        const chosen = { pin, set_at: timestamp(world), last_shown_at: null, last_shown_by_name: null }
        portOutsOf(world, practiceId).pins[idOf(number)] = chosen
        return { status: 204 }
      }),
    ),
    'DELETE /port-out/pin': freshly(
      ofNumber((number, _request, { practiceId }) => {
        // Deleting a key that isn't there does nothing, so a repeated request gets 204 as well.
        delete portOutsOf(world, practiceId).pins[idOf(number)]
        return { status: 204 }
      }),
    ),
    'POST /port-out/pin/reveal': freshly(
      ofNumber((number, _request, { practiceId, person }) => {
        const pin = portOutsOf(world, practiceId).pins[idOf(number)]
        // Showing the PIN leaves a trace of when and to whom, which the details tell later.
        // Without a PIN nothing is noted, and the answer is still ok, with null.
        if (pin) Object.assign(pin, { last_shown_at: timestamp(world), last_shown_by_name: fullName(person) })
        return ok({ pin: pin?.pin ?? null })
      }),
    ),
  }
}
