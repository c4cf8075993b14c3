/*
 * Checks whom `lineAdmins` names, in which order, and how `noLineCopy` words them.
 */
import { expect, test } from 'vitest'

import { lineAdmins, noLineCopy } from './noLineCopy.ts'

test('owners are named before admins, three at most', () => {
  const users = [
    { name: 'A', role: 'admin' },
    { name: ' B ', roles: ['Owner', 'admin'] },
    { name: '', role: 'owner' },
    { name: 'S', role: 'superadmin' },
    { name: 'C', role: 'ADMIN' },
    { name: 'D', role: 'owner' },
  ]
  // The nameless owner drops out, "superadmin" isn't "admin", and C would be the fourth. B holds
  // both roles but appears once.
  expect(lineAdmins(users)).toEqual(['B', 'D', 'A'])
  expect(noLineCopy({ admin: false, adminNames: ['B', 'D', 'A'] }).text).toContain('Ask B, D or A to add you to one.')
  expect(noLineCopy({ admin: false, adminNames: [' '] }).text).toContain('Ask the practice owner or an admin to')
})
