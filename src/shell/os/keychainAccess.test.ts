/*
 * Runs the keychain functions against a real keychain in a session of its own, then stops that
 * session to see how they fail without it. The steps build on each other: entries written at the
 * start are read, listed and deleted later.
 */
import { expect, test } from 'vitest'

import { keychainAccess } from './keychainAccess.ts'
import { startOwnSession } from './ownSession.ts'

test('keeps secrets in the session’s keychain', async () => {
  const session = await startOwnSession({ keychain: true })
  // The session's bus address must be in the environment before the first keychain call connects.
  Object.assign(process.env, session.env)
  await keychainAccess.set('practice', 'key::1', 'süß')
  // Writing the same account again replaces its secret, so the list below holds one entry.
  await keychainAccess.set('practice', 'key::1', 'newer')
  await keychainAccess.set('other', 'key::1', 'apart')

  expect(await keychainAccess.get('practice', 'key::1')).toBe('newer')
  expect(await keychainAccess.get('practice', 'key::2')).toBeNull()
  expect(await keychainAccess.list('practice')).toEqual([{ account: 'key::1', password: 'newer' }])
  expect(await keychainAccess.delete('practice', 'key::1')).toBe(true)
  expect(await keychainAccess.delete('practice', 'key::1')).toBe(false)

  // Bytes and strings are two ways to the same entry.
  await keychainAccess.setBytes('other', 'key::2', Buffer.from('YQ=='))
  expect(await keychainAccess.list('other')).toContainEqual({ account: 'key::2', password: 'YQ==' })
  expect(await keychainAccess.getBytes('other', 'key::1')).toEqual(Buffer.from('apart'))
  expect(await keychainAccess.getBytes('other', 'key::3')).toBeNull()

  await session.stop()
  // Out of reach, a keychain never reads as empty.
  await expect(keychainAccess.get('other', 'key::1')).rejects.toThrow(/bus/i)
  await expect(keychainAccess.list('other')).rejects.toThrow(/bus/i)
})
