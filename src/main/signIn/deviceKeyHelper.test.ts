/*
 * Runs createDeviceKeyHelper against small Node scripts put in the helper's place, so real
 * processes, pipes and exit statuses are involved. Each case writes its own script to a temporary
 * folder, signs with it and compares the whole answer.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, expect, test } from 'vitest'

import { createDeviceKeyHelper } from './deviceKeyHelper.ts'

const folder = mkdtempSync(join(tmpdir(), 'kivo-helper-'))
afterAll(() => rmSync(folder, { recursive: true }))

/** A program in the helper's place, which reads the request from its input. */
function helper(script: string) {
  const file = join(folder, `helper-${Math.random()}`)
  writeFileSync(
    file,
    `#!/usr/bin/env node\nconst request = JSON.parse(require('fs').readFileSync(0, 'utf8'))\n${script}`,
  )
  // The helper is started directly and not through a shell or node, so the file needs the execute
  // bit for its first line to take effect.
  chmodSync(file, 0o700)
  return createDeviceKeyHelper({ path: () => file, info: () => {} })
}

// In the last case 70,000 characters exceed the limit of 65,536, so the answer is dropped although
// part of it was printed. In the second, exit status 3 is ignored because a complete answer came
// before it.
test.each([
  {
    why: 'the message travels as bytes and comes back signed',
    script: `console.log(JSON.stringify({ ok: true, signature: Buffer.from(request.message, 'base64') + request.reason }))`,
    gives: { ok: true, signature: 'hellowhy' },
  },
  {
    why: 'a printed refusal counts whatever the exit status',
    script: `console.log('{"ok":false,"code":"CANCELLED"}'); process.exitCode = 3`,
    gives: { ok: false, code: 'CANCELLED' },
  },
  { why: 'no answer is a failure', script: 'process.exitCode = 1', gives: { ok: false, code: 'FAILED' } },
  { why: 'a list is no answer', script: 'console.log("[]")', gives: { ok: false, code: 'FAILED' } },
  {
    why: 'too much output is a failure',
    script: `console.log(JSON.stringify({ ok: true, signature: 'x'.repeat(70000) }))`,
    gives: { ok: false, code: 'FAILED' },
  },
])('sign: $why', async ({ script, gives }) => {
  expect(await helper(script).sign('key', 'hello', 'why')).toEqual(gives)
})

// A null path is answered without starting a process.
test('without the program nothing is supported', async () => {
  const none = createDeviceKeyHelper({ path: () => null, info: () => {} })
  expect(await none.isSupported()).toBe(false)
  expect(await none.create()).toEqual({ ok: false, code: 'NOT_SUPPORTED' })
})
