/*
 * Reads and changes how much of the practice's address the AI receptionist gives away. Both calls
 * use the same endpoint, and both pass the answer through clientLocationFrom, which gives null for
 * anything without a known mode. Reading throws on failure, while saving returns a message to
 * show.
 */
import { dataOf, refusalOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { ClientLocation, ClientLocationAnswer, ClientLocationMode } from '#shared/ipcChannels/core.ts'
import { errorMessageIn, oneOf, recordOf } from '#shared/values/read.ts'

const CLIENT_LOCATION_MODES = ['full', 'city_state', 'virtual'] as const
/**
 * Read-only translation: 'office' from the service is shown as 'full', but `save` refuses 'office'
 * without sending anything.
 */
const OLDER_MODES: Readonly<Record<string, ClientLocationMode>> = {
  office: 'full',
  city: 'city_state',
  state: 'city_state',
  online: 'virtual',
  private: 'virtual',
}

const NOT_SAVED = 'Couldn’t save. Check your connection and try again.'

export interface ClientLocationDeps {
  request: ApiRequest
  /** Rejects without a session. */
  requireSession: () => Promise<unknown>
}

/** What the AI receptionist says about the practice's address. */
export function createClientLocation({ request, requireSession }: ClientLocationDeps) {
  async function get(): Promise<ClientLocation | null> {
    await requireSession()
    const { outcome, status, data } = await request('/practice/client-location')
    // Comes before the check of the outcome, so that a missing setting is null and not an error.
    if (status === 404) return null
    if (outcome !== 'done') throw new Error(errorMessageIn(data) ?? `HTTP ${status}`)
    return clientLocationFrom(data)
  }

  async function save(mode: unknown): Promise<ClientLocationAnswer> {
    if (!oneOf(CLIENT_LOCATION_MODES, mode)) {
      return { ok: false, message: 'Choose what the AI says about your address.' }
    }
    // An answer without a readable setting doesn't count as saved, whatever its status.
    const usable = (answer: unknown) => clientLocationFrom(answer) !== null
    const call = { method: 'PUT', body: { mode }, usable, repeatable: true }
    const answer = await request('/practice/client-location', call)
    const settings = clientLocationFrom(dataOf(answer))
    if (settings) return { ok: true, settings }
    const { code, status, message } = refusalOf(answer)
    if (status === 403) return { ok: false, code, message: 'Only the practice owner or an admin can change this.' }
    // Only a 400 speaks in the service's own words; other failures get the general message.
    return { ok: false, code, message: (status === 400 ? message : null) ?? NOT_SAVED }
  }

  return { get, save }
}

function clientLocationFrom(data: unknown): ClientLocation | null {
  const { mode: given, is_set, can_edit } = recordOf(recordOf(data).client_location)
  // Object.hasOwn keeps a mode such as 'toString' from finding an inherited member.
  const older = typeof given === 'string' && Object.hasOwn(OLDER_MODES, given) ? OLDER_MODES[given] : null
  const mode = oneOf(CLIENT_LOCATION_MODES, given) ?? older
  // Flags that are missing or not exactly true become false, so editing is off unless the service
  // grants it.
  return mode ? { mode, is_set: is_set === true, can_edit: can_edit === true } : null
}
