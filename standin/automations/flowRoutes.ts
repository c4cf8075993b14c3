/*
 * Lets a practice list, save, switch, test and delete its form automations, which live in one list
 * shared by all practices. Every route by id except saving goes through ofFlow, which checks the
 * role and then searches the caller's practice alone, so another practice's flow answers as not
 * found. Saving can also create, so it does its own lookup after problemOf has accepted the form
 * and graph. Test runs go through the same runFlow as real submissions.
 */
import { DAY_MS } from '#shared/time/day.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'
import { hostedForms } from '#standin/forms/formRecords.ts'
import { isAdmin } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

import { addFlow, canRun, contactFrom, flows, newSecret, runFlow, type Flow } from './flows.ts'

/** Checked again here: a service doesn't rely on its clients. */
function problemOf(world: World, practiceId: string, body: Record<string, unknown>): Answer | null {
  // The trigger form must belong to the same practice, so another practice's form is reported as
  // not found.
  const isForm = hostedForms(world).some(
    (form) => form.practiceId === practiceId && form.form_id === body.trigger_form_id,
  )
  if (!isForm) return refuse(422, 'FORM_NOT_FOUND')
  const nodes = listOf(recordOf(body.graph).nodes).map(recordOf)
  // A graph needs its trigger and at least one step.
  if (nodes.length < 2) return refuse(422, 'INVALID_FLOW_GRAPH')
  for (const { id, type, data } of nodes) {
    // canRun would refuse this type too, so the check must come first for the client to get the
    // specific SMS code.
    if (type === 'action.sms') return refuse(422, 'SMS_NOT_SUPPORTED', { node_id: id })
    if (!canRun(textOf(type))) return refuse(422, 'INVALID_NODE_CONFIG', { node_id: id })
    const { url, subject } = recordOf(data)
    if (/^https:\/\/(localhost|127\.|10\.|192\.168\.)/i.test(textOf(url)))
      return refuse(422, 'INVALID_WEBHOOK_URL', { node_id: id, field: 'url' })
    if (textOf(subject).includes('{client'))
      return refuse(422, 'INVALID_NODE_CONFIG', { node_id: id, field: 'subject' }, 'Only {practice} is filled in here.')
  }
  return null
}

export function flowRoutes(world: World): Routes {
  const ofPractice = (practiceId: string) => flows(world).filter((flow) => flow.practiceId === practiceId)

  // Admins only, unless a route opts out as reading a single flow does.
  const ofFlow = (handler: (flow: Flow, request: Request) => Answer, { admins = true } = {}): Handler =>
    signedIn(world, (request, caller) => {
      // The role is checked before the lookup, so a non-admin gets 403 whether or not the flow
      // exists.
      if (admins && !isAdmin(world, caller)) return refuse(403, 'FORBIDDEN')
      const flow = ofPractice(caller.practiceId).find(({ flow_id }) => flow_id === request.params.id)
      return flow ? handler(flow, request) : refuse(404, 'NOT_FOUND')
    })

  return {
    'GET /flows': signedIn(world, (_request, { practiceId }) =>
      ok(
        ofPractice(practiceId).map(({ flow_id, name, enabled, trigger_form_id, updated_at, graph, runs }) => ({
          flow_id,
          name,
          enabled,
          trigger_form_id,
          updated_at,
          step_types: graph.nodes.slice(1).map(({ type }) => type),
          runs_7d: runs.filter(({ started_at }) => Date.parse(started_at) > world.now() - 7 * DAY_MS).length,
          last_run_status: runs[0]?.status ?? null,
        })),
      ),
    ),
    'GET /flows/:id': ofFlow(
      ({ practiceId, trigger_form_id, runs: _runs, secret: _secret, ...flow }) =>
        ok({ ...flow, practice_id: practiceId, trigger: { form_id: trigger_form_id } }),
      { admins: false },
    ),
    'PUT /flows/:id': signedIn(world, ({ params: { id = '' }, body }, caller) => {
      if (!isAdmin(world, caller)) return refuse(403, 'FORBIDDEN')
      const { practiceId } = caller
      const given = recordOf(body)
      const problem = problemOf(world, practiceId, given)
      if (problem) return problem
      // Searches the flows of all practices, unlike ofPractice. An id that another practice holds
      // is refused instead of being added a second time.
      const known = flows(world).find(({ flow_id }) => flow_id === id)
      if (known && known.practiceId !== practiceId) return refuse(403, 'FORBIDDEN')
      // Only these four fields are taken from the body, so a client can't set `runs`, `secret` or
      // `practiceId` by sending them.
      const { name, trigger_form_id, graph, enabled } = given as unknown as Flow
      const change = { name, trigger_form_id, graph, enabled, updated_at: timestamp(world) }
      // Assigning in place keeps the flow's runs, secret and creation time. For a new flow, the
      // given graph replaces the one that addFlow builds, which is why `steps` can be empty.
      if (known) Object.assign(known, change)
      else addFlow(world, { ...change, flow_id: id, practiceId, steps: [] })
      return ok({ updated_at: change.updated_at })
    }),
    'POST /flows/:id/enable': ofFlow((flow, { body }) => {
      // Only a literal true switches the flow on. A missing value or the text "true" switches it
      // off.
      flow.enabled = recordOf(body).enabled === true
      return ok()
    }),
    'DELETE /flows/:id': ofFlow((flow) => {
      // indexOf compares by identity, which works because ofFlow hands over the stored object and
      // not a copy.
      flows(world).splice(flows(world).indexOf(flow), 1)
      return ok()
    }),
    'GET /flows/:id/runs': ofFlow(({ runs }, { query }) =>
      ok({ available: true, runs: runs.slice(0, Number(query.get('limit')) || 10) }),
    ),
    'POST /flows/:id/test-run': ofFlow((flow, { body }) => {
      const { mode, safe_contact, form_id } = recordOf(body)
      // The client names the form it is testing, and a mismatch with the saved trigger is refused
      // before anything runs.
      if (form_id !== flow.trigger_form_id) return refuse(422, 'FORM_NOT_FOUND')
      const sends = mode === 'real'
      // No `change` callback is passed, so status and tag steps alter no submission, even in a
      // real test.
      const run = runFlow(world, flow, { contact: contactFrom(safe_contact), sends })
      // Goes to the front because the flow list reads `runs[0]` as the last run. A practice run is
      // returned but not kept.
      if (sends) flow.runs.unshift(run)
      return ok({ ...run, mode })
    }),
    'GET /flows/:id/webhook-secret': ofFlow(({ secret, created_at }) =>
      ok({ secret, created_at, signature_header: 'X-Kivo-Signature' }),
    ),
    'POST /flows/:id/webhook-secret/rotate': ofFlow((flow) => {
      flow.secret = newSecret()
      return ok({ secret: flow.secret, created_at: timestamp(world), signature_header: 'X-Kivo-Signature' })
    }),
  }
}
