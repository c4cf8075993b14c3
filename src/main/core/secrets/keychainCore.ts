import { within } from '#main/core/async/within.ts'
import { copyOf, secretBuffer, zero } from '#main/core/crypto/secretBytes.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import type { KeychainAccess } from '#shell/api.ts'

/** The service name of every secret that the application keeps. */
export const KEYCHAIN_SERVICE = 'ZivoRiri'

/** Starts the account name of every stored end-to-end key. */
export const SCOPE_KEY_PREFIX = 'kivo_scope_key::'

export const MASTER_KEY_PREFIX = 'kivo_line_db_master_key::'

/** A master key opens every other stored key, so it is cached as bytes, which can be zeroed. */
const isKeptAsBytes = (account: string) => account.startsWith(MASTER_KEY_PREFIX)

type Secret = string | Buffer

function bytesOf(secret: Secret): Buffer {
  if (typeof secret !== 'string') return copyOf(secret)
  const bytes = secretBuffer(Buffer.byteLength(secret))
  bytes.write(secret)
  return bytes
}

const READ_RETRY_MS = 60_000
/** How long a caller waits for the system, and how long once it has stopped answering. */
const WAIT_MS = 10_000
const WAIT_WHILE_SILENT_MS = 500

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
  /** Hears after each access whether the keychain answered. */
  onAccess?: (answered: boolean) => void
  now: () => number
  warn: LogEvent
}

export type Keychain = ReturnType<typeof createKeychain>

export function createKeychain({ load, testMode, environment, onAccess, now, warn }: KeychainDeps) {
  // By service and account; null marks an entry that is known to be absent.
  const known = new Map<string, Secret | null>()
  const listed = new Set<string>()
  const reads = new Map<string, Promise<void>>()
  const listings = new Map<string, Promise<void>>()
  const failures = new Map<string, { at: number; error: unknown }>()
  // Writes to one entry are queued, so the last one wins.
  const inTurn = createInTurn()
  // Counts finished writes, so that a read that began before one can't overwrite its value.
  let changeCount = 0
  const changedAt = new Map<string, number>()

  /** The system has kept a caller waiting for too long, and hasn't answered since. */
  let isSilent = false

  const inProcess = memoryKeychain()
  let loaded: Promise<KeychainAccess | null> | null = null

  function systemKeychain(): Promise<KeychainAccess | null> {
    loaded ??= load().catch((error: unknown) => {
      warn('keychain_module_missing', { error: String(error) })
      return null
    })
    return loaded
  }

  async function ask<T>(operation: (access: KeychainAccess) => Promise<T>): Promise<T> {
    try {
      const access = testMode() ? inProcess : await systemKeychain()
      if (!access) throw new KeychainUnavailableError()
      const result = await operation(access)
      isSilent = false
      onAccess?.(true)
      return result
    } catch (error) {
      onAccess?.(false)
      throw error
    }
  }

  /** The system may be waiting for the person to unlock the keychain. The work goes on, and its late result counts. */
  async function orUnavailable<T>(work: Promise<T>): Promise<T> {
    const done = await within(
      isSilent ? WAIT_WHILE_SILENT_MS : WAIT_MS,
      work.then((result) => ({ result })),
    )
    if (done) return done.result
    isSilent = true
    onAccess?.(false)
    throw new KeychainUnavailableError()
  }

  // A staging build never sees the secrets of a production one.
  const scoped = (service: string) => (environment === 'production' ? service : `${service}.${environment}`)
  const keyOf = (service: string, account: string) => `${scoped(service)}::${account}`

  const changedSince = (key: string, count: number) => (changedAt.get(key) ?? 0) > count

  function remember(key: string, value: Secret | null) {
    const before = known.get(key)
    if (typeof before !== 'string') zero(before)
    known.set(key, value)
  }

  function noteChange(key: string, value: Secret | null) {
    changeCount += 1
    changedAt.set(key, changeCount)
    remember(key, value)
    failures.delete(key)
  }

  async function read(service: string, account: string): Promise<void> {
    const key = keyOf(service, account)
    const before = changeCount
    try {
      const value = await ask<Secret | null>((access) =>
        access[isKeptAsBytes(account) ? 'getBytes' : 'get'](scoped(service), account),
      )
      if (!changedSince(key, before)) remember(key, value)
      else if (typeof value !== 'string') zero(value)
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
  }

  /** `take` must be synchronous: cached bytes are zeroed when their entry changes. */
  async function get<T>(service: string, account: string, take: (secret: Secret) => T): Promise<T | null> {
    const key = keyOf(service, account)
    if (!known.has(key) && !listed.has(scoped(service))) {
      const failure = failures.get(key)
      if (failure && now() - failure.at < READ_RETRY_MS) throw failure.error
      const running = reads.get(key) ?? read(service, account)
      reads.set(key, running)
      await orUnavailable(running)
    }
    const secret = known.get(key) ?? null
    return secret === null ? null : take(secret)
  }

  const getPassword = (service: string, account: string) => get(service, account, String)
  /** The caller zeroes the bytes. */
  const getSecret = (service: string, account: string) => get(service, account, bytesOf)

  function setPassword(service: string, account: string, password: string): Promise<void> {
    const key = keyOf(service, account)
    const write = async () => {
      if (known.get(key) === password) return
      await ask((access) => access.set(scoped(service), account, password))
      noteChange(key, password)
    }
    return orUnavailable(inTurn(key, write))
  }

  /** `secret` is ASCII, and stays the caller's to zero. */
  function setSecret(service: string, account: string, secret: Buffer): Promise<void> {
    const key = keyOf(service, account)
    // The caller may zero its bytes before a silent system takes them.
    const own = copyOf(secret)
    const write = async () => {
      await ask((access) => access.setBytes(scoped(service), account, own)).catch((error: unknown) => {
        zero(own)
        throw error
      })
      noteChange(key, own)
    }
    return orUnavailable(inTurn(key, write))
  }

  function deletePassword(service: string, account: string): Promise<boolean> {
    const key = keyOf(service, account)
    const remove = async () => {
      if (known.get(key) === null) return false
      const removed = await ask((access) => access.delete(scoped(service), account))
      noteChange(key, null)
      return removed
    }
    return orUnavailable(inTurn(key, remove))
  }

  async function list(service: string): Promise<void> {
    const before = changeCount
    try {
      for (const { account, password } of await ask((access) => access.list(scoped(service)))) {
        const key = keyOf(service, account)
        if (!changedSince(key, before)) remember(key, isKeptAsBytes(account) ? bytesOf(password) : password)
      }
      listed.add(scoped(service))
    } finally {
      listings.delete(scoped(service))
    }
  }

  /** Entries that are cached as bytes are listed with an empty password. */
  async function findCredentials(service: string): Promise<{ account: string; password: string }[]> {
    if (!listed.has(scoped(service))) {
      const running = listings.get(scoped(service)) ?? list(service)
      listings.set(scoped(service), running)
      await orUnavailable(running)
    }
    const prefix = keyOf(service, '')
    return [...known].flatMap(([key, password]) =>
      password !== null && key.startsWith(prefix)
        ? [{ account: key.slice(prefix.length), password: typeof password === 'string' ? password : '' }]
        : [],
    )
  }

  /** For when the person says that the keychain is unlocked now: failed reads are not remembered any longer. */
  function retry(): Promise<void> {
    failures.clear()
    return orUnavailable(list(KEYCHAIN_SERVICE))
  }

  async function keychainAvailable(): Promise<boolean> {
    return testMode() || (await systemKeychain()) !== null
  }

  async function keychainStartupDecision(isPackaged: boolean): Promise<'ok' | 'stop' | 'degraded'> {
    if (await keychainAvailable()) return 'ok'
    return isPackaged ? 'stop' : 'degraded'
  }

  return {
    getPassword,
    setPassword,
    getSecret,
    setSecret,
    deletePassword,
    findCredentials,
    retry,
    keychainAvailable,
    keychainStartupDecision,
  }
}

export function memoryKeychain(): KeychainAccess {
  const secrets = new Map<string, string>()
  return {
    get: async (service, account) => secrets.get(`${service}::${account}`) ?? null,
    set: async (service, account, secret) => void secrets.set(`${service}::${account}`, secret),
    getBytes: async (service, account) => {
      const secret = secrets.get(`${service}::${account}`)
      return secret === undefined ? null : bytesOf(secret)
    },
    setBytes: async (service, account, secret) => void secrets.set(`${service}::${account}`, secret.toString()),
    delete: async (service, account) => secrets.delete(`${service}::${account}`),
    list: async (service) =>
      [...secrets].flatMap(([key, password]) =>
        key.startsWith(`${service}::`) ? [{ account: key.slice(service.length + 2), password }] : [],
      ),
  }
}
