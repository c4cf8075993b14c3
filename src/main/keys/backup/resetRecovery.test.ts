/*
 * Runs replaceLost against a faked vault, backup and set of devices, to pin down when lost keys
 * may be replaced by new ones. Each case overrides only what it is about; the defaults describe a
 * person whose keys nothing can bring back.
 */
import { expect, test, vi } from 'vitest'

import { createResetRecovery } from './resetRecovery.ts'

const off = async () => ({ state: 'off' }) as never
const no = async () => false
test.each([
  { why: 'nothing could bring them back', anew: true },
  { why: 'a recovery code does', status: async () => ({ state: 'on' }) as never },
  { why: 'nobody knows of a recovery code', status: async () => ({ state: 'unknown' }) as never, settled: false },
  // A new key would prove the new password, and open these for whoever merely reset it.
  { why: 'this computer was once handed keys', wasHandedKeys: () => true },
  { why: 'another device may hand them over', othersHaveKeys: async () => true },
  { why: 'the other devices aren’t known', othersHaveKeys: () => Promise.reject(new Error('offline')), settled: false },
])('new keys after a forgotten password, if $why: $anew', async ({ anew = false, settled = true, ...given }) => {
  // Left alone, these three defaults meet the whole condition for new keys, so each other case
  // shows that one differing answer is enough to prevent them.
  const { status = off, wasHandedKeys = () => false, othersHaveKeys = no } = given
  const beginAnew = vi.fn<() => void>()
  const vault = {
    needsRecovery: () => true,
    practiceIsShut: () => false,
    recheck: async () => true,
    keysWait: () => false,
    beginAnew,
  }
  const backup = { status, restore: async () => ({ ok: false, reason: 'failed' }) as const }
  // A line may have come before anybody knew.
  const makeMissingLineKeys = vi.fn<() => Promise<void>>(async () => expect(beginAnew).toHaveBeenCalled())
  const others = { wasHandedKeys, othersHaveKeys, shutHandOvers: async () => {}, readFeeds: () => {} }
  const deps = { vault, backup, handOvers: {}, ...others, makeMissingLineKeys, warn: () => {} }
  // An unknown backup state resolves to false, while a failed device lookup rejects; the catch
  // folds both into "not settled". It would also turn a failed order check in makeMissingLineKeys
  // into false, which the first case would notice.
  expect(
    await createResetRecovery(deps)
      .replaceLost()
      .catch(() => false),
  ).toBe(settled)
  // The result alone can't tell new keys from a backup that is on, since both settle as true; the
  // call count does.
  expect(makeMissingLineKeys).toHaveBeenCalledTimes(anew ? 1 : 0)
})
