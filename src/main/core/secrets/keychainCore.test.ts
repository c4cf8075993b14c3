/*
 * Exercises the keychain's cache, its handling of failed, slow and overlapping accesses, and its
 * choice of store. `setUp` puts an in-memory keychain behind spies, so a test can prepare or
 * inspect `system` directly without adding to the calls counted on `access`. The age of a
 * remembered failure follows a clock that is moved by hand, while the wait for a silent system
 * needs timers, which the test about it replaces with fake ones.
 */
import { expect, onTestFinished, test, vi } from 'vitest'

import type { LogEvent } from '#main/core/logEvent.ts'
import type { KeychainAccess } from '#shell/api.ts'

import { createKeychain, KeychainUnavailableError, memoryKeychain } from './keychainCore.ts'

function setUp({ environment = 'production', testMode = false } = {}) {
  const system = memoryKeychain()
  const access = {
    ...system,
    get: vi.fn<KeychainAccess['get']>(system.get),
    set: vi.fn<KeychainAccess['set']>(system.set),
    delete: vi.fn<KeychainAccess['delete']>(system.delete),
    list: vi.fn<KeychainAccess['list']>(system.list),
  }
  const clock = { now: 1_000 }
  const load = vi.fn<() => Promise<KeychainAccess>>(async () => access)
  const warn = vi.fn<LogEvent>()
  const onAccess = vi.fn<(answered: boolean) => void>()
  const keychain = createKeychain({ load, testMode: () => testMode, environment, onAccess, now: () => clock.now, warn })
  return { keychain, system, access, clock, load, warn, onAccess }
}

test('each account is read from the system once, and not at all after a listing', async () => {
  const { keychain, system, access } = setUp()
  await system.set('ZivoRiri', 'a', 'one')
  await expect(
    Promise.all([keychain.getPassword('ZivoRiri', 'a'), keychain.getPassword('ZivoRiri', 'a')]),
  ).resolves.toEqual(['one', 'one'])
  // The cache already holds 'one', so this write returns before it reaches the system, and `set`
  // counts no call below.
  await keychain.setPassword('ZivoRiri', 'a', 'one')
  expect(await keychain.findCredentials('ZivoRiri')).toEqual([{ account: 'a', password: 'one' }])
  // The listing didn't contain 'b', which is enough to know that it is absent without another
  // read.
  expect(await keychain.getPassword('ZivoRiri', 'b')).toBeNull()
  expect(await keychain.deletePassword('ZivoRiri', 'a')).toBe(true)
  // The first deletion left a null in the cache, which answers this one with false.
  expect(await keychain.deletePassword('ZivoRiri', 'a')).toBe(false)
  expect(await keychain.findCredentials('ZivoRiri')).toEqual([])
  expect(access.get).toHaveBeenCalledOnce()
  expect(access.set).not.toHaveBeenCalled()
  expect(access.delete).toHaveBeenCalledOnce()
  expect(access.list).toHaveBeenCalledOnce()
})

test('remembers a failed read for a minute, without ids in the log', async () => {
  const { keychain, access, clock, warn } = setUp()
  access.get.mockRejectedValueOnce(new Error('locked'))
  // This account lacks the prefix of the entries kept as bytes, so it is read through `get`, the
  // spy that fails once.
  const read = () => keychain.getPassword('ZivoRiri', 'master_key::practice-1')
  await expect(read()).rejects.toThrow('locked')
  clock.now += 59_999
  await expect(read()).rejects.toThrow('locked')
  // At an age of 59,999 ms the stored error was thrown again. This millisecond makes it 60,000,
  // which is no longer below the limit, so the system is asked a second time.
  clock.now += 1
  expect(await read()).toBeNull()
  expect(warn.mock.calls).toEqual([['keychain_read_failed', { account: 'master_key', error: 'Error: locked' }]])
})

test('a read that began before a write never overwrites the newer value', async () => {
  const { keychain, system, access } = setUp()
  // Collects the resolvers, so that both answers can be held back until the writes have finished.
  const answers: (() => void)[] = []
  const late = <T>(value: T) => new Promise<T>((resolve) => answers.push(() => resolve(value)))
  access.get.mockImplementationOnce(() => late(null))
  access.list.mockImplementationOnce(() => late([{ account: 'gone', password: 'old' }]))
  await system.set('ZivoRiri', 'gone', 'old')

  const read = keychain.getPassword('ZivoRiri', 'new')
  const listing = keychain.findCredentials('ZivoRiri')
  // The read and the listing began at change count 0. This write is noted as 1 and the deletion as
  // 2, so the late null and the late 'old' are both dropped as outdated.
  await keychain.setPassword('ZivoRiri', 'new', 'secret')
  await keychain.deletePassword('ZivoRiri', 'gone')
  for (const answer of answers) answer()

  expect(await read).toBe('secret')
  // The result is built from the cache, not from the system's answer, so it has the new entry and
  // lacks the deleted one.
  expect(await listing).toEqual([{ account: 'new', password: 'secret' }])
})

test('a keychain that doesn’t answer keeps nobody waiting, and its late answers count', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { keychain, system, access, onAccess } = setUp()
  await system.set('ZivoRiri', 'a', 'one')
  let answer = () => {}
  const hung = new Promise<void>((resolve) => (answer = resolve))
  access.get.mockImplementation((service, account) => hung.then(() => system.get(service, account)))
  access.set.mockImplementation((service, account, secret) => hung.then(() => system.set(service, account, secret)))
  const tries = Promise.allSettled([
    keychain.getPassword('ZivoRiri', 'a'),
    keychain.setPassword('ZivoRiri', 'b', 'two'),
  ])
  // This is the full wait for a system that has answered so far; when it runs out, the keychain
  // counts as silent.
  await vi.advanceTimersByTimeAsync(10_000)
  expect((await tries).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(onAccess).toHaveBeenLastCalledWith(false)
  // The start asks for several secrets, one after the other.
  const next = keychain.getPassword('ZivoRiri', 'a').catch(String)
  // The hung read is still registered, so this call joins it, and waits 500 ms instead of 10,000
  // because the system is silent.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await next).toContain('not available')

  answer()
  // Advancing by nothing still lets the released operations finish. Their callers were rejected
  // long ago, but the results fill the cache that the next two reads use.
  await vi.advanceTimersByTimeAsync(0)
  expect(onAccess).toHaveBeenLastCalledWith(true)
  expect([await keychain.getPassword('ZivoRiri', 'a'), await keychain.getPassword('ZivoRiri', 'b')]).toEqual([
    'one',
    'two',
  ])
})

test('a secret stored while its deletion still runs is kept', async () => {
  const { keychain, system } = setUp()
  await keychain.setPassword('ZivoRiri', 'a', 'one')
  // The write compares with the cache when its turn comes, not when it is called. By then the
  // deletion has left a null there, so storing the same 'one' isn't skipped.
  await Promise.all([keychain.deletePassword('ZivoRiri', 'a'), keychain.setPassword('ZivoRiri', 'a', 'one')])
  expect(await system.get('ZivoRiri', 'a')).toBe('one')
})

test('a staging build has its own entries, and test mode has none in the system', async () => {
  const staging = setUp({ environment: 'staging' })
  await staging.keychain.setPassword('ZivoRiri', 'a', 'one')
  expect(await staging.system.list('ZivoRiri.staging')).toEqual([{ account: 'a', password: 'one' }])

  const tested = setUp({ testMode: true })
  await tested.keychain.setPassword('ZivoRiri', 'a', 'one')
  expect(await tested.keychain.getPassword('ZivoRiri', 'a')).toBe('one')
  expect(await tested.keychain.keychainStartupDecision(true)).toBe('ok')
  // Test mode is checked before the module is loaded, so the system's keychain isn't even
  // imported.
  expect(tested.load).not.toHaveBeenCalled()
})

test('without the system’s keychain nothing is kept anywhere else', async () => {
  const { keychain, load } = setUp()
  load.mockRejectedValue(new Error('no module'))
  expect(await keychain.keychainStartupDecision(true)).toBe('stop')
  expect(await keychain.keychainStartupDecision(false)).toBe('degraded')
  for (const operation of [
    keychain.getPassword('ZivoRiri', 'a'),
    keychain.setPassword('ZivoRiri', 'a', 'one'),
    keychain.deletePassword('ZivoRiri', 'a'),
    keychain.findCredentials('ZivoRiri'),
  ]) {
    await expect(operation).rejects.toThrow(KeychainUnavailableError)
  }
  // The failed load is remembered as null, so the later operations are refused without another
  // attempt.
  expect(load).toHaveBeenCalledOnce()
})
