import { createInTurn } from '#main/core/async/inTurn.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { KeychainAccess } from '#shell/api.ts'

/** The service name of every secret that the application keeps. */
export const KEYCHAIN_SERVICE = 'ZivoRiri'

/** Starts the account name of every stored end-to-end key. */
export const SCOPE_KEY_PREFIX = 'kivo_scope_key::'

const READ_RETRY_MS = 60_000

export class KeychainUnavailableError extends Error {
  override readonly name = 'KeychainUnavailableError'
  readonly code = 'KEYCHAIN_UNAVAILABLE'

  constructor() {
    super('The OS keychain is not available')
  }
}

export interface KeychainDeps {
  /** Loads what reaches the system's keychain. */
  load: () => Promise<KeychainAccess>
  /** In the end-to-end test mode, secrets live in this process alone. */
  testMode: () => boolean
  environment: string
  now: () => number
  warn: LogEvent
}

export type Keychain = ReturnType<typeof createKeychain>

export function createKeychain({ load, testMode, environment, now, warn }: KeychainDeps) {
  // By service and account; null marks an entry that is known to be absent.
  const known = new Map<string, string | null>()
  const listed = new Set<string>()
  const reads = new Map<string, Promise<string | null>>()
  const listings = new Map<string, Promise<void>>()
  const failures = new Map<string, { at: number; error: unknown }>()
  // The keychain ends as the last caller wished.
  const inTurn = createInTurn()
  // Counts finished changes, so that an answer asked for before one can't pass for newer.
  let changeCount = 0
  const changedAt = new Map<string, number>()

  const inProcess = memoryKeychain()
  let loaded: Promise<KeychainAccess | null> | null = null

  function systemKeychain(): Promise<KeychainAccess | null> {
    loaded ??= load().catch((error: unknown) => {
      warn('keychain_module_missing', { error: String(error) })
      return null
    })
    return loaded
  }

  async function backend(): Promise<KeychainAccess> {
    const access = testMode() ? inProcess : await systemKeychain()
    if (!access) throw new KeychainUnavailableError()
    return access
  }

  // A staging build never sees the secrets of a production one.
  const scoped = (service: string) => (environment === 'production' ? service : `${service}.${environment}`)
  const keyOf = (service: string, account: string) => `${scoped(service)}::${account}`

  const changedSince = (key: string, count: number) => (changedAt.get(key) ?? 0) > count

  function noteChange(key: string, value: string | null) {
    changeCount += 1
    changedAt.set(key, changeCount)
    known.set(key, value)
    failures.delete(key)
  }

  async function read(service: string, account: string): Promise<string | null> {
    const key = keyOf(service, account)
    const before = changeCount
    try {
      const value = await (await backend()).get(scoped(service), account)
      if (!changedSince(key, before)) known.set(key, value)
      failures.delete(key)
    } catch (error) {
      if (!changedSince(key, before)) {
        failures.set(key, { at: now(), error })
        // What follows the first "::" are ids, which stay out of the log.
        warn('keychain_read_failed', { account: account.split('::')[0], error: String(error) })
        throw error
      }
    } finally {
      reads.delete(key)
    }
    return known.get(key) ?? null
  }

  async function getPassword(service: string, account: string): Promise<string | null> {
    const key = keyOf(service, account)
    const value = known.get(key)
    if (value !== undefined) return value
    if (listed.has(scoped(service))) return null
    const failure = failures.get(key)
    if (failure && now() - failure.at < READ_RETRY_MS) throw failure.error
    const running = reads.get(key) ?? read(service, account)
    reads.set(key, running)
    return running
  }

  function setPassword(service: string, account: string, password: string): Promise<void> {
    const key = keyOf(service, account)
    return inTurn(key, async () => {
      if (known.get(key) === password) return
      await (await backend()).set(scoped(service), account, password)
      noteChange(key, password)
    })
  }

  function deletePassword(service: string, account: string): Promise<boolean> {
    const key = keyOf(service, account)
    return inTurn(key, async () => {
      if (known.get(key) === null) return false
      const removed = await (await backend()).delete(scoped(service), account)
      noteChange(key, null)
      return removed
    })
  }

  async function list(service: string): Promise<void> {
    const before = changeCount
    try {
      for (const { account, password } of await (await backend()).list(scoped(service))) {
        const key = keyOf(service, account)
        if (!changedSince(key, before)) known.set(key, password)
      }
      listed.add(scoped(service))
    } finally {
      listings.delete(scoped(service))
    }
  }

  async function findCredentials(service: string): Promise<{ account: string; password: string }[]> {
    if (!listed.has(scoped(service))) {
      const running = listings.get(scoped(service)) ?? list(service)
      listings.set(scoped(service), running)
      await running
    }
    const prefix = keyOf(service, '')
    return [...known].flatMap(([key, password]) =>
      password !== null && key.startsWith(prefix) ? [{ account: key.slice(prefix.length), password }] : [],
    )
  }

  async function keychainAvailable(): Promise<boolean> {
    return testMode() || (await systemKeychain()) !== null
  }

  async function keychainStartupDecision(isPackaged: boolean): Promise<'ok' | 'stop' | 'degraded'> {
    if (await keychainAvailable()) return 'ok'
    return isPackaged ? 'stop' : 'degraded'
  }

  return { getPassword, setPassword, deletePassword, findCredentials, keychainAvailable, keychainStartupDecision }
}

export function memoryKeychain(): KeychainAccess {
  const secrets = new Map<string, string>()
  return {
    get: async (service, account) => secrets.get(`${service}::${account}`) ?? null,
    set: async (service, account, secret) => void secrets.set(`${service}::${account}`, secret),
    delete: async (service, account) => secrets.delete(`${service}::${account}`),
    list: async (service) =>
      [...secrets].flatMap(([key, password]) =>
        key.startsWith(`${service}::`) ? [{ account: key.slice(service.length + 2), password }] : [],
      ),
  }
}
