/*
 * Sorts the provider's errors for the call client: whether the client must be replaced, whether
 * its login was refused, and which sentence gives the reason. The first two go by code or the
 * fatal flag, the sentence by name and then message.
 */
import { recordOf, textOf } from '#shared/values/read.ts'

import type { ProviderError } from './callProvider.ts'

/** Login failed, invalid credentials, authentication required. */
const LOGIN_REFUSED_CODES: readonly unknown[] = [46001, 46002, 46003]
/** 45003: reconnection exhausted. */
const FATAL_CLIENT_ERROR_CODES: readonly unknown[] = [45003, ...LOGIN_REFUSED_CODES]
const REFUSED = ['INVALID_CREDENTIALS', 'LOGIN_FAILED', 'AUTHENTICATION_REQUIRED']
const UNREACHABLE = ['RECONNECTION_EXHAUSTED', 'WEBSOCKET_CONNECTION_FAILED', 'WEBSOCKET_ERROR']

export const DIAL_FAILURES = {
  noLine: 'No line to call from',
  busy: 'Another call is in progress',
  noCredentials: "Couldn't get this line's calling credentials from Kivo",
  notConnected: "Couldn't connect to the phone service",
  timedOut: 'Timed out connecting to the phone service',
}

/**
 * An error that names a call never costs the client, even when it is marked fatal.
 */
export const clientErrorNeedsNewClient = ({ callId, code, fatal }: ProviderError): boolean =>
  !callId && (FATAL_CLIENT_ERROR_CODES.includes(code) || fatal === true)

/**
 * These codes are also in the fatal list, so a refused login marks the connection and has its
 * client replaced.
 */
export const isLoginRefusal = ({ callId, code }: ProviderError): boolean =>
  !callId && LOGIN_REFUSED_CODES.includes(code)

/**
 * Accepts any value, since a rejected `connect` ends up here too.
 */
export function sdkReason(error: unknown): string {
  const name = textOf(recordOf(error).name)
  const message = textOf(recordOf(error).message)
  if (REFUSED.includes(name)) return "The phone service refused this desktop's sign-in"
  if (UNREACHABLE.includes(name)) return "Can't reach the phone service. Check the connection"
  // The reason is logged, and a long run of digits may be a phone number.
  if (message && message.length <= 120 && !/\d{7}/.test(message)) return message
  return "The phone service didn't accept the connection"
}
