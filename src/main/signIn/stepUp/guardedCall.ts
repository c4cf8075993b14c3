/*
 * Prepares calls that need the person's confirmation, and builds the text that a device signs for
 * them. prepareCall checks a call and settles its path, query and body; hashOf and signPayload
 * then work on that settled call, so the signature covers what is sent. readStepUpRefusal
 * recognises the answer that asks for a confirmation, and promptFor words the request.
 */
import { createHash } from 'node:crypto'

import { moneyWords } from '#shared/practice/moneyWords.ts'
import { errorIn, isRecordObject, listOf, recordOf } from '#shared/values/read.ts'

import { canonicalJson } from './canonicalJson.ts'

const HTTP_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const
/**
 * The limit itself is allowed: 100,000.00 in whole currency units.
 */
const MAX_AMOUNT_CENTS = 10_000_000
const ACTION_RE = /^[a-z_]{1,64}$/
/**
 * Without "?", "#" or "%", a route can't bring its own query; that comes through the query field
 * alone.
 */
const ROUTE_RE = /^\/[A-Za-z0-9/:._-]*$/
const ROUTE_LENGTH = 200
const PATH_PARAM_NAME_RE = /^[A-Za-z][A-Za-z0-9_]{0,31}$/
/**
 * A slash isn't among the characters, so a value like "../r1" is refused.
 */
const PATH_PARAM_VALUE_RE = /^[A-Za-z0-9_.:-]{1,128}$/
const REQUEST_ID_RE = /^[A-Za-z0-9_.:-]{8,128}$/

/** Stands first in every signed approval, so that the signature can't serve for anything else. */
const STEP_UP_LABEL = 'kivo-step-up-v1'

/** A call that the service may carry out only after the person has confirmed who they are. */
export interface GuardedCall {
  /** The service's name for it. */
  action: string
  method: (typeof HTTP_METHODS)[number]
  /** With ":name" for each path parameter. */
  route: string
  pathParams?: Record<string, string>
  /** For "GET" only. */
  query?: Record<string, unknown>
  /** For every other method. */
  body?: unknown
  idempotencyKey?: string
  /** The amount that an approval is valid for. */
  boundAmountCents?: number | null
}

export interface StepUpRefusal {
  action: string
  methods: string[]
  amountCents: number | null
}

/**
 * Returns null for an odd route, and for parameters that don't match its names exactly.
 */
function fillRoute(route: string, params: Record<string, string>): string | null {
  if (!ROUTE_RE.test(route) || route.length > ROUTE_LENGTH) return null
  const names = [...route.matchAll(/:([A-Za-z][A-Za-z0-9_]*)/g)].map(([, name = '']) => name)
  const given = Object.entries(params)
  const sound = given.every(
    ([name, value]) => names.includes(name) && PATH_PARAM_NAME_RE.test(name) && PATH_PARAM_VALUE_RE.test(value),
  )
  // Every given name is in the route by now, so equal counts mean that none is missing. A route
  // that uses a name twice is refused, since it counts two names against one value.
  if (!sound || given.length !== names.length) return null
  // With id "r1", "/payments/requests/:id/refunds" becomes "/payments/requests/r1/refunds".
  return route.replace(/:([A-Za-z][A-Za-z0-9_]*)/g, (_, name: string) => params[name] ?? '')
}

const asTexts = (query: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(query).map(([name, value]) => [name, String(value)]))

/** The call as it is sent, and its path. Throws for a call that must not go out. */
export function prepareCall(call: GuardedCall): { call: GuardedCall; path: string } {
  const { action, method, route, pathParams = {}, query = {}, body, idempotencyKey, boundAmountCents = null } = call
  const path = fillRoute(route, pathParams)
  // Null means that no amount is bound. Zero is an amount and passes.
  const soundAmount =
    boundAmountCents === null ||
    (Number.isInteger(boundAmountCents) && boundAmountCents >= 0 && boundAmountCents <= MAX_AMOUNT_CENTS)
  const soundKey = idempotencyKey === undefined || REQUEST_ID_RE.test(idempotencyKey)
  if (!path || !ACTION_RE.test(action) || !HTTP_METHODS.includes(method) || !soundAmount || !soundKey)
    throw new Error('step_up_call_invalid')

  // Both are taken out, and only the one that belongs to the method is put back.
  const { query: _query, body: _body, ...rest } = call
  if (method !== 'GET') {
    // What JSON can't carry is gone, so that the hash covers exactly what the service reads.
    const sent: unknown = body === undefined ? undefined : JSON.parse(JSON.stringify(body))
    // Without a body the key is left out entirely, not set to undefined.
    return { call: { ...rest, ...(sent !== undefined && { body: sent }) }, path }
  }
  // Values become text before they are hashed, as the address carries them: 2 is hashed as "2".
  const texts = asTexts(query)
  const search = new URLSearchParams(texts).toString()
  return { call: { ...rest, query: texts }, path: search ? `${path}?${search}` : path }
}

/**
 * Missing, null and empty-text content all hash like {}. Other falsy bodies, such as 0 or false,
 * keep a hash of their own.
 */
export function hashOf({ method, query, body }: GuardedCall): string {
  const content = method === 'GET' ? query : body
  const canonical = canonicalJson(content === '' ? {} : (content ?? {}))
  return createHash('sha256').update(canonical, 'utf8').digest('hex')
}

interface Signed {
  challengeId: string
  sub: string
  deviceId: string
  call: GuardedCall
  requestKey: string
  amountCents: number | null
  expiresAt: number
}

export function signPayload({ challengeId, sub, deviceId, call, requestKey, amountCents, expiresAt }: Signed): string {
  // Sorted by name, so the order in which a caller wrote the parameters doesn't change the text.
  const params = Object.entries(call.pathParams ?? {}).toSorted(([one], [other]) => (one < other ? -1 : 1))
  // Eleven lines in a fixed order. A call without an amount keeps an empty line there, so the
  // expiry never moves up. The expiry is cut to whole seconds: 1800000060500 is signed as
  // 1800000060.
  return [
    STEP_UP_LABEL,
    challengeId,
    sub,
    deviceId,
    call.method,
    call.route,
    params.map(([name, value]) => `${name}=${value}`).join('&'),
    requestKey,
    hashOf(call),
    amountCents === null ? '' : String(amountCents),
    String(Math.floor(expiresAt / 1000)),
  ].join('\n')
}

export function readStepUpRefusal(status: number, data: unknown): StepUpRefusal | null {
  const { code, details } = errorIn(data)
  if (status !== 403 || (code !== 'STEP_UP_REQUIRED' && code !== 'FRESH_SIGN_IN_REQUIRED')) return null
  const { action, methods, bound_amount_cents: bound } = recordOf(details)
  // A refusal that doesn't name its action can't be matched to a prompt, so it is treated as an
  // ordinary error.
  if (typeof action !== 'string' || (details !== undefined && !isRecordObject(details))) return null
  return {
    action,
    methods: listOf(methods).filter((method) => typeof method === 'string'),
    amountCents: Number.isInteger(bound) ? (bound as number) : null,
  }
}

const PROMPTS = new Map([
  ['payments_export', 'approve a payments export'],
  ['payments_client_history', "approve opening a client's payment history"],
  ['payments_account_create', 'approve setting up Payments'],
  ['payments_onboarding_link', 'approve setting up Payments'],
  ['payments_addendum_accept', 'approve accepting the Payments terms'],
  ['payments_team_refund_on', 'approve a change to who can refund'],
  ['payments_resume', 'approve turning Payments back on'],
])

/** The reason in the Touch ID prompt. */
export function promptFor(action: string, amountCents: number | null): string {
  const amount = amountCents === null ? '' : ` of ${moneyWords(amountCents)}`
  // For 125,000 cents this reads "approve a refund of $1,250.00". The fixed texts in PROMPTS carry
  // no amount; the fallback does.
  if (action === 'payments_refund_over_threshold') return `approve a refund${amount}`
  return PROMPTS.get(action) ?? `approve this change${amount}`
}
