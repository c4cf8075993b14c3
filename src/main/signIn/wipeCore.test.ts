/*
 * Runs the wipe against a fake computer whose steps write their names to `done`, so the tests can
 * compare which steps ran and in what order. One named step can be made to fail, for good or a set
 * number of times. What is left in `record` afterwards shows whether the next start would go on
 * with the wipe.
 */
import { expect, test } from 'vitest'

import { createWipe, type RevokePending, type WipeDeps } from './wipeCore.ts'

type Rows = string[]

interface Start {
  record?: RevokePending<Rows>
  renewedAt?: number
  fails?: string
  failures?: number
}

function computer({ fails = '', failures = Infinity, ...start }: Start) {
  let record = start.record ?? null
  const done: string[] = []
  const step = (name: string) => async () => {
    await Promise.resolve()
    // The counter goes down only when the named step runs. With the default of Infinity it never
    // runs out, so the step fails in the repeat as well.
    if (name === fails && failures-- > 0) throw new Error(name)
    done.push(name)
  }
  const deps: WipeDeps<Rows> = {
    pending: {
      read: () => record,
      write: async (next) => {
        // Acts like a full disk on which the purge makes room: the first write fails, and the one
        // that saves the device rows succeeds.
        if (fails === 'write record' && !done.includes('purge')) throw new Error('ENOSPC')
        // Stored as a copy, because the wipe later adds `device_rows` to its own object, and that
        // must not show up here unwritten.
        record = { ...next }
      },
      clear: () => Promise.resolve(void (record = null)),
    },
    session: {
      isStored: () => true,
      isSignedOut: () => false,
      newestSignInAt: () => start.renewedAt ?? null,
      practiceId: () => 'willow',
      newestToken: () => Promise.resolve(null),
      owner: () => 'kivo:dana',
      markSignedOut: () => void done.push('signed out'),
      markErased: () => {},
      rememberIdentity: () => Promise.resolve(),
      lastEndReason: () => null,
      isSwept: () => false,
      markSwept: () => {},
    },
    sayErased: (reason) => void done.push(reason),
    endsSessionOnly: () => false,
    dropPendingSwitch: step('drop switch'),
    raiseEpoch: () => {},
    closePracticeWrites: () => void done.push('close writes'),
    stopSignal: () => void done.push('stop signal'),
    forgetSession: step('forget session'),
    purgePractice: () => void done.push('purge'),
    dropProofKey: () => {},
    forgetIdentity: step('forget identity'),
    snapshotDeviceRows: () => ['pin'],
    practicesWithKeys: () =>
      fails === 'list keys' ? Promise.reject(new Error(fails)) : Promise.resolve(['willow', 'harbor']),
    cryptoErase: (practices, mode, keep) => {
      done.push(`erase ${practices.join('+')} ${mode} keeping ${keep?.join('+') ?? 'nothing'}`)
      return Promise.resolve({ ok: true })
    },
    clearScreenStorage: step('clear storage'),
    wipeKeyScopes: step('wipe keys'),
    deleteFiles: step('delete files'),
    api: () => Promise.resolve({ status: 200, data: null }),
    now: () => 1000,
    info: () => {},
    warn: () => {},
  }
  return { ...createWipe(deps), done, record: () => record }
}

test('two refusals at once start one wipe, which closes writes first and keeps the rows of this computer', async () => {
  const { revoke, done, record } = computer({})
  // The second call gets the promise of the first, and its reason is dropped. As the first names a
  // practice, only the keys of willow are erased and harbor stays.
  await Promise.all([revoke('member_offboarded', { practiceId: 'willow' }), revoke('session_revoked')])
  expect(done).toEqual([
    'drop switch',
    'close writes',
    'stop signal',
    'forget session',
    'purge',
    'forget identity',
    'erase willow revoke keeping pin',
    'clear storage',
    'wipe keys',
    'delete files',
    'signed out',
    'member_offboarded',
  ])
  expect(record()).toBeNull()
})

test('a full disk keeps nobody’s data on a computer that was removed', async () => {
  const { revoke, done, record } = computer({ fails: 'write record' })
  await revoke('device_revoked')
  // No practice was named, so every practice found in the key list is erased too.
  expect(done).toContain('erase willow+harbor revoke keeping pin')
  expect(record()).toBeNull()
})

test('a wipe that missed a step goes on at the next start, with the rows it had saved', async () => {
  // The step fails in both passes, which are a second apart, so this test really waits that long.
  const first = computer({ fails: 'clear storage' })
  await first.revoke('account_deleted')
  expect(first.record()).toMatchObject({ reason: 'account_deleted', device_rows: ['pin'] })

  const next = computer({ record: first.record() ?? undefined } as { record: RevokePending<Rows> })
  await next.atStartup()
  expect(next.done).toContain('erase willow+harbor revoke keeping pin')
  // Saved device rows mean that the first run was already past this step, so it is skipped.
  expect(next.done).not.toContain('forget identity')
  expect(next.record()).toBeNull()
})

test('a wipe repeats at once what failed for a moment', async () => {
  const { revoke, done, record } = computer({ fails: 'wipe keys', failures: 1 })
  await revoke('device_revoked')
  // The second pass repeats all steps, not just the failed one, and only then is the reason shown.
  expect(done.slice(-4)).toEqual(['wipe keys', 'delete files', 'signed out', 'device_revoked'])
  expect(record()).toBeNull()
})

test('while the keychain cannot be listed, no wipe and no sign-out counts as complete', async () => {
  const { revoke, afterSignOut, done, record } = computer({ fails: 'list keys' })
  // The listing fails, so other practices' keys may remain. The erase itself still runs for the
  // practice that is known.
  await expect(afterSignOut('willow', 'signout')).rejects.toThrow('KEYS_LEFT')
  await revoke('session_revoked')
  expect(done).toContain('erase willow revoke keeping pin')
  // The record stays, so the next start tries again.
  expect(record()).not.toBeNull()
})

test('whoever signed in after a removal began loses nothing to it', async () => {
  // The removal began at 500 and the sign-in came at 900, so the sign-in wins. Willow is the
  // current practice and keeps its keys; only those of harbor go.
  const record = { practice_id: 'willow', at: 500, reason: 'device_revoked' as const, sub: null }
  const { atStartup, done, record: left } = computer({ record, renewedAt: 900 })
  await atStartup()
  expect(done).toEqual(['erase harbor signout keeping nothing'])
  expect(left()).toBeNull()
})
