/*
 * Reads the server's call id and the screening record out of an incoming call's invite. Both
 * readers decode the client state through one function, which answers an overlong or undecodable
 * state with an empty record, so the id can then still come from a header.
 */
import { isServerCallId } from '#shared/calls/callIds.ts'
import { isRecordObject, recordOf, textOf } from '#shared/values/read.ts'

import type { ProviderInvite } from './callProvider.ts'

const MAX_CLIENT_STATE = 2000

function clientStateOf({ clientState }: ProviderInvite): Record<string, unknown> {
  if (typeof clientState !== 'string' || clientState.length > MAX_CLIENT_STATE) return {}
  try {
    // `atob` gives one character per byte, so accents survive only if those bytes are then decoded
    // as UTF-8.
    const bytes = Uint8Array.from(atob(clientState), (character) => character.charCodeAt(0))
    return recordOf(JSON.parse(new TextDecoder().decode(bytes)))
  } catch {
    return {}
  }
}

/** A ring that the AI receptionist passes on is filed under the receptionist's call, so that id comes first. */
export function serverCallIdFromInvite(invite: ProviderInvite): string | undefined {
  const { part_of_call, call_log_id } = clientStateOf(invite)
  const inHeaders = invite.headers
    .filter((header) => textOf(header?.name).toLowerCase() === 'x-kivo-decline')
    .map(({ value }) => textOf(value).split('.')[0])
  // The first candidate that passes the check wins; an unusable id falls through to the next
  // source.
  return [part_of_call, ...inHeaders, call_log_id].map(textOf).find((id) => isServerCallId(id))
}

export function screeningFromInvite(invite: ProviderInvite): Record<string, unknown> | undefined {
  const { screening } = clientStateOf(invite)
  return isRecordObject(screening) ? screening : undefined
}
