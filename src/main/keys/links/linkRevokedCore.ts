import type { ApiResponse } from '#main/core/api/makeClient.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { errorIn, recordOf, textOrNull, textsIn } from '#shared/values/read.ts'

/** A line, the practice, someone's forms inbox or an e-mail address. */
export interface LinkScope {
  scope_type: string
  scope_id: string
}

const SCOPE_WORDS: Record<string, string> = {
  practice: 'Contacts and team chat',
  inbox: 'Your forms inbox',
  email_address: 'An email address',
}

const linkRevokedText = (name?: string | null): string =>
  `${name?.trim() || 'A line'} was removed from this device by your practice administrator`

export const scopeEntry = ({ scope_type, scope_id }: LinkScope): string => `${scope_type}:${scope_id}`

/** The scope that the service says an administrator revoked from this computer, or null. */
export function linkRevokedScope({ status, data }: ApiResponse): LinkScope | null {
  const error = errorIn(data)
  const { scope_type, scope_id } = recordOf(error.details)
  if (status !== 409 || error.code !== 'LINK_REVOKED' || typeof scope_type !== 'string') return null
  const id = textOrNull(scope_id)
  return id ? { scope_type, scope_id: id } : null
}

export interface LinkRevokedDeps {
  meta: Pick<MetaStore, 'get' | 'set'>
  notify: (request: NotifyRequest) => unknown
  /** Drops a line's keys from memory. */
  forgetLine: (lineId: string) => void
  lineName: (lineId: string) => string | null
  info: LogEvent
}

export type LinkRevoked = ReturnType<typeof createLinkRevoked>

/**
 * Remembers for each device which scopes an administrator revoked. This computer neither declares nor opens such a
 * scope until its keys are handed over again. The person is notified once.
 */
export function createLinkRevoked({ meta, notify, forgetLine, lineName, info }: LinkRevokedDeps) {
  const keyOf = (deviceId: string) => `link_revoked:${deviceId}`

  function list(deviceId: string | null): string[] {
    if (!deviceId) return []
    try {
      return textsIn(JSON.parse(meta.get(keyOf(deviceId)) ?? '[]'))
    } catch {
      return []
    }
  }

  function write(deviceId: string, entries: string[]): void {
    try {
      meta.set(keyOf(deviceId), JSON.stringify([...new Set(entries)]))
    } catch (error) {
      info('link_revoked_write_failed', { error: String(error) })
    }
  }

  const linkRevoked = {
    list,
    has: (deviceId: string | null, entry: string) => list(deviceId).includes(entry),
    /** Whether it is new. */
    add(deviceId: string, entry: string): boolean {
      const entries = list(deviceId)
      if (entries.includes(entry)) return false
      write(deviceId, [...entries, entry])
      return true
    },
    remove(deviceId: string | null, entry: string): void {
      const entries = list(deviceId)
      if (deviceId && entries.includes(entry))
        write(
          deviceId,
          entries.filter((one) => one !== entry),
        )
    },
    clear: (deviceId: string | null) => {
      if (deviceId) write(deviceId, [])
    },
  }

  /** Records a revocation, and returns whether it was new. */
  async function noteAdminUnlink(deviceId: string, scope: LinkScope, name: string | null = null): Promise<boolean> {
    const entry = scopeEntry(scope)
    const first = linkRevoked.add(deviceId, entry)
    info('device_link_revoked_by_admin', { ...scope, first })
    if (!first) return false
    const title = 'Removed from this device'
    const body = linkRevokedText(scope.scope_type === 'line' ? name : SCOPE_WORDS[scope.scope_type])
    const generic = { title, body: linkRevokedText() }
    try {
      await notify({ kind: 'other', title, body, generic, key: `link_revoked:${entry}`, evenWhenFocused: true })
    } catch (error) {
      info('link_revoked_notice_failed', { error: String(error) })
    }
    return true
  }

  async function noteLinkRevoked(deviceId: string, scope: LinkScope): Promise<boolean> {
    if (scope.scope_type !== 'line') return noteAdminUnlink(deviceId, scope)
    forgetLine(scope.scope_id)
    let name: string | null = null
    try {
      name = lineName(scope.scope_id)
    } catch {
      // The revocation is recorded even without the line's name.
    }
    return noteAdminUnlink(deviceId, scope, name)
  }

  /** For the practice, inbox and address keys, which check it before they declare themselves linked. */
  function adminUnlinkHook(deviceIdOf: () => string | null) {
    function note(scope: LinkScope): void {
      const deviceId = deviceIdOf()
      if (deviceId) void noteAdminUnlink(deviceId, scope)
    }
    return {
      has: (entry: string) => linkRevoked.has(deviceIdOf(), entry),
      /** Records and returns the scope that a response says was revoked. */
      seen(answer: ApiResponse): LinkScope | null {
        const scope = linkRevokedScope(answer)
        if (scope) note(scope)
        return scope
      },
      note,
    }
  }

  return { linkRevoked, noteAdminUnlink, noteLinkRevoked, adminUnlinkHook }
}

export type AdminUnlinkHook = ReturnType<LinkRevoked['adminUnlinkHook']>
